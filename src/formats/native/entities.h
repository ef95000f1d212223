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

// Lists of objects, read and written on all cores.
namespace quv::io_json {

/// How deep a list of objects stands in a block or on a sheet. Objects of the drawing
/// itself are read as if they stood there: deeper ones could be moved into a block, and
/// then the saved drawing could never be read again.
inline constexpr int list_depth = 3;

/// Reads the records of a run. False when the text there is no sound list, or when
/// it holds more than objects and `others` doesn't let them pass.
enum class Others { Refuse, PassOver };
bool read_run(std::string_view text, const RecordRun& run, std::span<Entity> entities,
              LayerNames& layers, Others others);

/// The layers that pieces of a list name and the drawing lacks. Added in the order
/// of the pieces they get their final indices, which correct the objects there.
class NewLayers {
  public:
    struct Piece {
        std::size_t first, count;  // objects of the list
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

/// The objects of a block or a layout, as the rule of a field.
struct EntitiesReader {
    const LayerIndex& layers;
    NewLayers& new_layers;
    void read(RawJson raw, std::vector<Entity>& entities) const;
};
/// Of a layout, whose objects first need their layers.
struct SheetReader {
    EntitiesReader reader;
    std::vector<Entity>& found;
    void read(RawJson raw, EntityStore&) const { reader.read(raw, found); }
};
void add_new_layers(NewLayers& new_layers, LayerIndex& layers, std::vector<Entity>& entities);

/// Writes a list of `count` objects; `entity_at` gives each, or null. `take` gets the
/// text in pieces.
template <class EntityAt, class Take>
void write_entities(std::size_t count, const EntityAt& entity_at, const LayerTexts& layers,
                    const Take& take) {
    constexpr std::size_t piece_size = 8192, usual_length = 160;
    const auto starts = tasks::cut_by_weight(count, piece_size, 4 * piece_size, [&](auto i) {
        const Entity* entity = entity_at(i);
        return entity ? bulk_of(entity->geom) : 0;
    });
    // Each record with a comma before it.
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

/// The objects of a block or a layout, as the rule of a field.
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
    /// Blocks may be as large as drawings, so what is written goes on at once, but for the
    /// last character: by that the writers know whether a comma comes next.
    void add(std::string& out, std::string_view piece) const {
        constexpr std::size_t enough = 1 << 20;
        out += piece;
        if (out.size() < enough) return;
        take(std::string_view(out).substr(0, out.size() - 1));
        out.erase(0, out.size() - 1);
    }
};

}  // namespace quv::io_json
