#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// The one way to change an open drawing: through an EditContext, which notes
// what was there before in the open UndoRecord and says what has changed.
namespace quv {

/// What an edit, an undo, a redo or a load has changed. Scene, selection and
/// caches follow this value alone.
struct Changes {
    std::vector<EntityIndex> slots;  // any order, doubles allowed until `settle`
    bool everything = false;         // another drawing stands here now
    bool layers = false;
    bool blocks = false;
    bool settings = false;
    bool layouts = false;
    /// Colours, linetypes, visibility: boxes and draw order stay as they are.
    bool only_looks = false;

    bool none() const {
        return slots.empty() && !everything && !layers && !blocks && !settings && !layouts;
    }
    /// Ascending slots, each once.
    void settle();
    void add(const Changes& more);
};

/// The content of some slots at one moment, in the order in which they were
/// noted. What two records hold alike is shared between them.
class SlotHistory {
  public:
    struct Snapshot {
        std::size_t index;
        std::optional<Entity> content;  // absent: an empty slot
    };
    std::size_t size() const { return snapshots_.size(); }
    bool empty() const { return snapshots_.empty(); }
    const std::vector<Snapshot>& snapshots() const { return snapshots_; }
    std::vector<Snapshot>& edit() { return snapshots_; }

  private:
    std::vector<Snapshot> snapshots_;
};

template <class Table>
struct BeforeAndAfter {
    Table before;
    Table after;
};

struct LayerTable {
    std::vector<Layer> layers;
    std::uint32_t current = 0;
};

/// One undoable step. UNDO uses the before halves, REDO the after halves.
struct UndoRecord {
    /// When present, the snapshots name positions in this layout's paper entities.
    std::optional<std::size_t> layout;
    std::string label;
    SlotHistory before;
    SlotHistory after;
    std::optional<BeforeAndAfter<Props>> settings;
    std::optional<BeforeAndAfter<LayerTable>> layers;
    std::optional<BeforeAndAfter<std::vector<Layout>>> layouts;
    std::optional<BeforeAndAfter<BlockMap>> blocks;

    bool empty() const { return before.empty() && !settings && !layers && !layouts && !blocks; }
    bool holds(std::size_t index) const;
    /// Notes a slot's present content unless the record holds it already.
    void note(const Document& document, std::size_t index);
    /// Captures the state after the step beside the state before it.
    void close(const Document& document);

  private:
    std::vector<std::uint64_t> noted_;  // one bit for each slot
};

struct UndoStack {
    static constexpr std::size_t limit = 200;
    std::deque<UndoRecord> undo;  // the newest last
    std::deque<UndoRecord> redo;  // the next to redo last

    /// Adds a closed record and empties the redo list.
    void push(UndoRecord record);
};

/// Puts a drawing back to before (or after) a record and says what changed.
enum class Half { Before, After };
Changes restore(Document& document, const UndoRecord& record, Half half);

/// What commands, palettes, dialogs and constraints edit through. It never
/// refuses; whether a layer is locked is the caller's question.
class EditContext {
  public:
    EditContext(Document& document, UndoRecord& record) : document_(document), record_(record) {}
    EditContext(const EditContext&) = delete;
    EditContext& operator=(const EditContext&) = delete;

    const Document& document() const { return document_; }
    const Changes& changes() const { return changes_; }
    Changes take_changes() { return std::exchange(changes_, {}); }
    const UndoRecord& record() const { return record_; }

    // --- entities ---
    /// An entity around a geometry with the current layer, colour, linetype and
    /// lineweight; not stored yet.
    Entity new_entity(Geom geom) const;
    EntityIndex add_entity(Entity entity);
    EntityIndex add_new_entity(Geom geom) { return add_entity(new_entity(std::move(geom))); }
    /// With the properties and looks of another one.
    EntityIndex add_like(const Entity& example, Geom geom);
    void replace_entity(std::size_t index, Entity entity);
    void set_geom(std::size_t index, Geom geom);
    void erase_entity(std::size_t index);
    /// Changes many live entities on all cores: `change(entity)`.
    void change_entities(const std::vector<EntityIndex>& indices,
                         const std::function<void(Entity&)>& change);
    /// Notes a slot before it is changed by other means.
    void record_undo(std::size_t index);

    // --- tables; each is copied into the record at its first change ---
    std::vector<Layer>& layers_mut();
    void set_current_layer(std::uint32_t layer);
    std::vector<Layout>& layouts_mut();
    void set_setting(std::string_view key, Json value);
    void erase_setting(std::string_view key);
    void put_block(std::string_view name, std::optional<Block> block);

  private:
    Document& document_;
    UndoRecord& record_;
    Changes changes_;
};

}  // namespace quv
