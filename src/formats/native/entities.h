#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "base/tasks.h"
#include "formats/native/entity.h"
#include "formats/native/runs.h"
#include "model/entity_store.h"
#include "model/payload.h"

// Reads and writes lists of objects on all cores.
namespace quv::io_json {

/// The number of brackets around the object list of a block or a layout, as in
/// {"blocks":{"A":{"ents":[…]}}}. Objects of the model are read as if they had the same number of
/// brackets around them.
///
/// The reason is the limit for nested JSON (`JsonCursor::depth_limit`). An object of the model that
/// just fits into this limit may move into a block later. The saved drawing would then exceed the
/// limit and could never be read again.
inline constexpr int list_depth = 3;

/// What `read_run` does with elements of a list that are no JSON objects, such as a number: it
/// fails, or it skips them.
enum class NonObjects { Fail, Skip };
/// Reads the records of a run, a part of a list of objects, into `entities`. Returns false if the
/// JSON has an error. Also returns false for an element that is no JSON object, such as a number,
/// if `non_objects` is `Fail`.
bool read_run(std::string_view text, const RecordRun& run, std::span<Entity> entities,
              LayerNames& layers, NonObjects non_objects);

/// Collects new layers: the drawing lacks them, but objects in a file refer to them by name.
/// Several threads read pieces of the list of objects, and each piece numbers its new layers by
/// itself (see `LayerNames`). `add_to` adds these layers to the drawing in the order of the pieces.
/// Then `Piece::correct` gives an object the final index of its layer.
class NewLayers {
  public:
    struct Piece {
        std::size_t first, count;  // index of the piece's first object, and how many objects it has
        LayerNames names;
        std::vector<std::uint32_t> indices;

        void correct(Entity& entity) const {
            if (entity.layer < names.first_new()) return;
            entity.layer = indices[entity.layer - names.first_new()];
        }
    };
    void note(const RecordRun& run, LayerNames names) {
        if (names.has_new()) pieces_.push_back({run.first, run.count, std::move(names), {}});
    }
    const std::vector<Piece>& add_to(LayerIndex& layers) {
        for (Piece& piece : pieces_) piece.indices = piece.names.add_to(layers);
        return pieces_;
    }

  private:
    std::vector<Piece> pieces_;
};

/// Reads the object list of a block. Layers that the drawing lacks are noted in `new_layers`.
struct EntitiesReader {
    const LayerIndex& layers;
    NewLayers& new_layers;
    void read(RawJson raw, std::vector<Entity>& entities) const;
};
/// Reads the object list of a layout into `found`. The objects get their final layer indices there,
/// before they move into the entity store of the layout.
struct SheetReader {
    EntitiesReader reader;
    std::vector<Entity>& found;
    void read(RawJson raw, EntityStore&) const { reader.read(raw, found); }
};
void add_new_layers(NewLayers& new_layers, LayerIndex& layers, std::vector<Entity>& entities);

/// Writes a JSON list of `count` objects. `entity_at(i)` returns a pointer to an object, or null
/// for an empty slot. `take` receives the text in pieces, in their order.
template <class EntityAt, class Take>
void write_entities(std::size_t count, const EntityAt& entity_at, const LayerTexts& layers,
                    const Take& take) {
    constexpr std::size_t piece_size = 8192, usual_length = 160;
    const auto starts = tasks::cut_by_weight(count, piece_size, 4 * piece_size, [&](auto i) {
        const Entity* entity = entity_at(i);
        return entity ? bulk_of(entity->geom) : 0;
    });
    // Writes the records of one piece, each with a comma before it. The first comma of the whole
    // list is dropped below.
    const auto write = [&](std::size_t piece, std::string& text) {
        text.reserve((starts[piece + 1] - starts[piece]) * usual_length);
        EntityWriter writer(layers);
        for (std::size_t i = starts[piece]; i < starts[piece + 1]; ++i) {
            const Entity* entity = entity_at(i);
            if (!entity) continue;
            text += ',';
            writer.write(*entity, text);
        }
    };
    take("[");
    bool first = true;
    tasks::write_in_order(starts.size() - 1, write, [&](std::string_view text) {
        if (!text.empty()) take(text.substr(std::exchange(first, false) ? 1 : 0));
    });
    take("]");
}

/// Writes the object list of a block or a layout.
struct EntitiesWriter {
    const LayerTexts& layers;
    const std::function<void(std::string_view)>& take;
    void write(std::string& out, const EntityStore& entities) const {
        write_entities(
            entities.size(), [&](std::size_t i) { return entities.at(i); }, layers,
            [&](std::string_view piece) { add(out, piece); });
    }
    void write(std::string& out, const std::vector<Entity>& entities) const {
        write_entities(
            entities.size(), [&](std::size_t i) { return &entities[i]; }, layers,
            [&](std::string_view piece) { add(out, piece); });
    }

  private:
    /// Appends a piece of text to `out`. As soon as `out` has 1 MiB, passes the text to `take` and
    /// removes it from `out`. This saves memory, since a block may be as large as a whole drawing.
    /// The last character stays in `out`, because it tells `RecordWriter` whether a comma has to
    /// come next.
    void add(std::string& out, std::string_view piece) const {
        constexpr std::size_t enough = 1 << 20;
        out += piece;
        if (out.size() < enough) return;
        take(std::string_view(out).substr(0, out.size() - 1));
        out.erase(0, out.size() - 1);
    }
};

}  // namespace quv::io_json
