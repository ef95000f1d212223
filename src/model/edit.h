#pragma once

#include <cstdint>
#include <deque>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"
#include "model/slot_history.h"

// An open drawing is changed only through an `EditContext`. It notes in an `UndoRecord` what was
// there before, and in a `Changes` value what has changed.
namespace quv {

struct Path;

/// What an edit, UNDO, REDO or the loading of a file has changed. Scene, selection and caches
/// update themselves by this value alone.
struct Changes {
    std::vector<EntityIndex> slots;  // changed slots; unsorted and with duplicates until `settle`
    bool everything = false;         // the whole document was replaced
    bool layers = false;
    bool blocks = false;
    bool settings = false;
    bool layouts = false;
    bool remembered = false;  // a value changed that UNDO doesn't restore (`remember_setting`)
    /// By how much the model has grown because its unit has changed: 25.4 from inches to
    /// millimetres. Views of the model are adapted.
    double growth = 1;
    /// Entities have changed only in colour, linetype or lineweight, so their bounding boxes and
    /// draw orders are still right.
    bool only_looks = false;

    bool none() const {
        return slots.empty() && !everything && !layers && !blocks && !settings && !layouts &&
               !remembered;
    }
    /// Sorts `slots` and removes duplicates.
    void settle();
    void add(const Changes& more);
};

/// A copy of a table before and after an undo step.
template <class Table>
struct BeforeAndAfter {
    Table before;
    Table after;
};

struct LayerTable {
    std::vector<Layer> layers;
    std::uint32_t current = 0;
};

/// Identifies a series of edits that UNDO takes back together, as while a slider is dragged or a
/// text is typed. Every new `EditRun` is another series, so keep the value and pass it with each
/// edit.
class EditRun {
  public:
    EditRun();
    friend bool operator==(EditRun, EditRun) = default;

  private:
    std::uint64_t number_;
};

/// One undo step: what was changed, as it was before and after. UNDO restores the `before` halves,
/// REDO the `after` halves.
struct UndoRecord {
    std::string label;  // what UNDO calls the step
    /// The sheet to which the objects in `before` and `after` belong. Absent if they belong to the
    /// model or to an open block.
    std::optional<LayoutNumber> sheet;
    std::optional<EditRun> run;
    /// By how much the step has made the whole model grow (`Changes::growth`).
    double growth = 1;
    /// What the user was last told about constraints during this step, so that the step's next
    /// edits don't repeat it.
    std::string objection;
    /// How many dimensions the user was told of that may show an old size after this step
    /// (`tell_old_sizes`).
    std::size_t old_sizes = 0;
    SlotHistory before;
    SlotHistory after;
    std::optional<BeforeAndAfter<Props>> settings;
    std::optional<BeforeAndAfter<LayerTable>> layers;
    std::optional<BeforeAndAfter<std::vector<Layout>>> layouts;
    std::optional<BeforeAndAfter<BlockMap>> blocks;

    /// Bytes that only the `before` half holds, and bytes that only the `after` half holds. What
    /// the drawing itself or both halves hold takes no extra memory.
    std::size_t bytes_before = 0, bytes_after = 0;
    /// Number of the step among all steps of all drawings, in the order in which they were made. If
    /// steps were joined, `first_number` is that of the first and `number` that of the last one.
    std::uint64_t first_number = 0, number = 0;
    /// Numbers of the drawing's state before and after the step (`Drawing::changes`).
    /// `state_before` is absent if anything else has changed the drawing during the step.
    std::optional<std::uint64_t> state_before;
    std::uint64_t state_after = 0;

    bool has_tables() const { return settings || layers || layouts || blocks; }
    bool empty() const { return before.empty() && !has_tables(); }
    /// Ends the step: copies the present state of everything that it has changed into the `after`
    /// halves.
    void close(const Document& document);
    /// Adds a later step to this one, so that UNDO takes both back at once. Both must be closed.
    void join(const UndoRecord& later);
    /// Calculates `bytes_before` and `bytes_after`.
    void weigh();
};

struct UndoStack {
    static constexpr std::size_t limit = 200;
    std::deque<UndoRecord> undo;  // steps that UNDO can take back, the newest last
    std::deque<UndoRecord> redo;  // steps that REDO can repeat, the next one last
    /// The steps that REDO could repeat before the newest series of edits (`EditRun`) began.
    struct {
        std::optional<EditRun> run;
        std::deque<UndoRecord> redo;
    } before_run;

    /// Returns how many bytes all steps hold.
    std::size_t bytes() const;
    /// Adds a closed step and empties the redo list.
    void push(UndoRecord record);
    /// To be called instead of `push` for a step that has changed nothing in the end. If its series
    /// of edits has left no other step, REDO can again repeat what it could before that series.
    void drop(const UndoRecord& empty);
    /// Removes and returns the newest step, so that another edit can be added to it. Returns
    /// nothing if the step belongs to another series of edits or another sheet, or if something was
    /// undone since. Close the step after the edit and push it again.
    std::optional<UndoRecord> reopen(EditRun run, std::optional<LayoutNumber> sheet);
    /// Joins the newest steps, as far as they belong to this series of edits. Neighbours on one
    /// sheet become one step.
    void join(EditRun run);
};

/// Deletes the oldest steps of several drawings until the rest takes no more than `bytes`. The
/// newest step of each drawing and the one that REDO would repeat next always stay.
void keep_within(std::span<UndoStack* const> stacks, std::size_t bytes);

/// The state of a drawing before an undo step, or after it.
enum class Half { Before, After };
/// Puts a drawing back to the state before or after a step, and returns what has changed. The
/// viewports go on showing the same part of the model, unless the step itself has changed that.
Changes restore(Document& document, const UndoRecord& record, Half half);

/// The class through which commands, palettes, dialogs and constraints change a drawing. It changes
/// objects on locked layers, too: callers have to check whether a layer is locked.
class EditContext {
  public:
    EditContext(Document& document, UndoRecord& record)
        : EditContext(document, record, document.next_id) {}
    /// Edits an open sheet or block. New objects get their ids from `next_id`, the counter of the
    /// whole drawing, and the draw order `order`, which lies above all wipeouts.
    EditContext(Document& document, UndoRecord& record, std::uint64_t& next_id,
                std::int32_t order = 0)
        : document_(document), record_(record), next_id_(next_id), order_(order) {}
    EditContext(const EditContext&) = delete;
    EditContext& operator=(const EditContext&) = delete;

    const Document& document() const { return document_; }
    const Changes& changes() const { return changes_; }
    /// Returns what has changed; to be called when the edit is complete. Objects and tables that
    /// have the same content as before don't count as changed, and are removed from the undo step.
    Changes take_changes();
    const UndoRecord& record() const { return record_; }
    /// Ends the undo step after this edit. What the running command does next is another step.
    void end_step() { step_has_ended_ = true; }
    bool step_has_ended() const { return step_has_ended_; }

    // --- entities ---
    /// Returns a new entity with the current layer, colour, linetype and lineweight; doesn't store
    /// it. A wipeout, or a reference to a block with a wipeout, gets a draw order above all other
    /// objects.
    Entity new_entity(Geom geom) const;
    EntityIndex add_entity(Entity entity);
    /// Adds many entities, on all cores. Returns their slots.
    std::vector<EntityIndex> add_entities(std::vector<Entity> entities);
    /// Throws a std::bad_alloc if there isn't enough memory for `count` more entities, including
    /// their display and the text of a saved file. To be called before so many entities are made.
    static void expect_entities(std::size_t count);
    EntityIndex add_new_entity(Geom geom) { return add_entity(new_entity(std::move(geom))); }
    /// Adds a part of the entity `whole`, or something made from it, with the same properties
    /// (`geom::part_of`).
    EntityIndex add_part(const Entity& whole, Geom part);
    void replace_entity(std::size_t index, Entity entity);
    void set_geom(std::size_t index, Geom geom);
    /// Replaces the geometry of an entity that was cut by the part that is left.
    void keep_part(std::size_t index, Geom part);
    /// Replaces an entity by the pieces into which it was cut. The first piece takes its slot, and
    /// the others are added with the same properties. Without pieces the entity is erased.
    void replace_with_paths(std::size_t index, const std::vector<Path>& pieces);
    void erase_entity(std::size_t index);
    /// Erases many entities, on all cores.
    void erase_entities(std::vector<EntityIndex> indices);
    /// Calls `change(entity)` for many entities, on several threads at once. Leaves out empty
    /// slots. `change` must not empty a slot.
    void change_entities(const std::vector<EntityIndex>& indices,
                         const std::function<void(Entity&)>& change);
    /// Changes colours, linetypes and lineweights of many entities, and nothing else. Such a change
    /// shows much faster than others.
    void change_looks(const std::vector<EntityIndex>& indices,
                      const std::function<void(Entity&)>& change);
    /// Gives an object a new id, because another object has the same one. Returns false for an
    /// empty slot.
    bool give_new_id(std::size_t index);
    /// Notes that the whole model has become `factor` times as large, including all distances
    /// between objects.
    void note_growth(double factor);
    /// Notes a slot in the undo step, before the caller changes it by other means.
    void record_undo(std::size_t index);

    // --- layers, layouts, settings and blocks ---
    /// Returns the layers, to be changed. The undo step gets a copy of them first.
    std::vector<Layer>& layers_mut();
    void set_current_layer(std::uint32_t layer);
    /// Returns the layouts, to be changed. The undo step gets a copy of them first.
    std::vector<Layout>& layouts_mut();
    /// Adds a layout at the end of the list, and gives its objects new ids.
    void add_layout(Layout layout);
    void give_missing_ids(Layout& layout);
    /// Stores a setting that is a whole record. For single values use the functions of
    /// `model/settings.h`.
    void set_setting(std::string_view key, Json value);
    /// Stores a setting that is no work on the drawing, such as the value that a command offers
    /// next time. UNDO doesn't restore it.
    void remember_setting(std::string_view key, Json value);
    void erase_setting(std::string_view key);
    void set_settings(Props settings);
    /// Sets the colour, linetype and lineweight of new objects. UNDO doesn't restore them.
    void remember_current_props(const Document::NewCurrentProps& props);
    /// Stores a block definition. Without a block, erases the definition of this name.
    void put_block(std::string_view name, std::optional<Block> block);
    void set_blocks(BlockMap blocks);

  private:
    void forget_unchanged_objects();
    void change_all(Changes touched, const std::function<void(Entity&)>& change);
    Props& settings_mut();
    BlockMap& blocks_mut();

    Document& document_;
    UndoRecord& record_;
    std::uint64_t& next_id_;
    std::int32_t order_;
    Changes changes_;
    Changes first_;  // tables that the undo step has copied during this edit
    bool first_objects_ = record_.before.empty();
    bool step_has_ended_ = false;
};

}  // namespace quv
