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

// An open drawing is changed only through an `EditContext`. The context stores the previous state
// in an `UndoRecord`, for UNDO. It also makes a list of all changes, a `Changes` value, by which
// the display is updated.
namespace quv {

struct Path;

/// Tells what an edit, UNDO, REDO or the loading of a file has changed. The scene, the selection
/// and all caches use only this value to update themselves.
struct Changes {
    std::vector<EntityIndex> slots;  // slots with changed entities; sorted only after `settle`
    bool everything = false;         // the whole document was replaced
    bool layers = false;
    bool blocks = false;
    bool settings = false;
    bool layouts = false;
    bool remembered = false;  // a value changed that UNDO doesn't restore (`remember_setting`)
    /// Factor by which the whole model has become larger because the unit of the drawing has
    /// changed: 25.4 from inches to millimetres. Views of the model have to be adapted to it.
    double growth = 1;
    /// Whether the entities have changed only in colour, linetype or lineweight. Their bounding
    /// boxes and draw orders are then still valid.
    bool only_looks = false;

    bool none() const {
        return slots.empty() && !everything && !layers && !blocks && !settings && !layouts &&
               !remembered;
    }
    /// Sorts `slots` and removes duplicates.
    void settle();
    void add(const Changes& more);
};

/// Two copies of a table, such as the list of layers: from before and from after an undo step.
template <class Table>
struct BeforeAndAfter {
    Table before;
    Table after;
};

struct LayerTable {
    std::vector<Layer> layers;
    std::uint32_t current = 0;
};

/// Identifies a series of edits that one UNDO takes back together, such as all edits while a slider
/// is dragged. Each new `EditRun` begins a new series. So the caller makes one `EditRun`, and
/// passes it with every edit of the series.
class EditRun {
  public:
    EditRun();
    friend bool operator==(EditRun, EditRun) = default;

  private:
    std::uint64_t number_;
};

/// One undo step: everything that the step has changed, in its state before and after the step.
/// UNDO restores the `before` states, REDO the `after` states.
struct UndoRecord {
    std::string label;  // name of the step in messages, such as "pasted commands"
    /// The sheet to which the objects in `before` and `after` belong. Absent if they belong to the
    /// model or to an open block.
    std::optional<LayoutNumber> sheet;
    std::optional<EditRun> run;
    /// Factor by which the step has enlarged the whole model (`Changes::growth`).
    double growth = 1;
    /// The last message about constraints that the user got during this step. Later edits of the
    /// step don't repeat this message.
    std::string last_constraint_message;
    /// Number of dimensions that may show an outdated size after this step. The user was told this
    /// number (`tell_old_sizes`).
    std::size_t old_sizes = 0;
    SlotHistory before;
    SlotHistory after;
    std::optional<BeforeAndAfter<Props>> settings;
    std::optional<BeforeAndAfter<LayerTable>> layers;
    std::optional<BeforeAndAfter<std::vector<Layout>>> layouts;
    std::optional<BeforeAndAfter<BlockMap>> blocks;

    /// Bytes that only the `before` states take, and bytes that only the `after` states take.
    /// Memory that both states share isn't counted.
    std::size_t bytes_before = 0, bytes_after = 0;
    /// Number of the step. All steps of all drawings are numbered in the order in which they were
    /// made. If several steps were joined into this one, `first_number` is the number of the first
    /// of them, and `number` that of the last.
    std::uint64_t first_number = 0, number = 0;
    /// The numbers of the drawing's state (`Drawing::changes`) before and after the step.
    /// `state_before` is absent if the drawing was also changed in a way that UNDO doesn't take
    /// back, such as a new current colour.
    std::optional<std::uint64_t> state_before;
    std::uint64_t state_after = 0;

    bool has_tables() const { return settings || layers || layouts || blocks; }
    bool empty() const { return before.empty() && !has_tables(); }
    /// Ends the step: for everything that the step has changed, copies the present state into the
    /// `after` members.
    void close(const Document& document);
    /// Adds a later step to this one, so that UNDO takes both back at once. Both steps must have
    /// ended (`close`).
    void join(const UndoRecord& later);
    /// Calculates `bytes_before` and `bytes_after`.
    void weigh();
};

struct UndoStack {
    static constexpr std::size_t limit = 200;
    std::deque<UndoRecord> undo;  // steps that UNDO can take back, the newest last
    std::deque<UndoRecord> redo;  // steps that REDO can repeat, the next one last
    /// The redo list from before the newest series of edits (`EditRun`). `drop` restores the list
    /// if the series has changed nothing.
    struct {
        std::optional<EditRun> run;
        std::deque<UndoRecord> redo;
    } before_run;

    /// Returns how many bytes all steps take.
    std::size_t bytes() const;
    /// Adds a step to the undo list and empties the redo list. The step must have ended
    /// (`UndoRecord::close`).
    void push(UndoRecord record);
    /// Discards a step that has changed nothing; to be called in place of `push`. If the whole
    /// series of edits (`EditRun`) has changed nothing, REDO works again as before the series.
    void drop(const UndoRecord& empty);
    /// Removes the newest step from the undo list and returns it, so that another edit can be added
    /// to this step. The caller has to close the step after the edit and push it again. Returns
    /// nothing if the step belongs to another series of edits or to another sheet, or if the user
    /// has undone a step since.
    std::optional<UndoRecord> reopen(EditRun run, std::optional<LayoutNumber> sheet);
    /// Joins the newest steps that belong to the series of edits `run`. Successive steps become one
    /// step if they have changed the same sheet.
    void join(EditRun run);
};

/// Deletes the oldest undo steps of several drawings until the remaining steps take no more than
/// `bytes`. Each drawing always keeps its newest step, and the step that REDO would repeat next.
void keep_within(std::span<UndoStack* const> stacks, std::size_t bytes);

/// The state of a drawing before an undo step, or after it.
enum class Half { Before, After };
/// Restores the state of a drawing before or after an undo step, and returns what has changed.
/// Viewports still show the same part of the model, unless the step itself has changed their view.
Changes restore(Document& document, const UndoRecord& record, Half half);

/// The class through which commands, palettes, dialogs and constraints change a drawing. It changes
/// objects on locked layers, too: callers have to check whether a layer is locked.
class EditContext {
  public:
    EditContext(Document& document, UndoRecord& record)
        : EditContext(document, record, document.next_id) {}
    /// Makes a context for an open sheet or block. New objects get their ids from `next_id`, the
    /// counter of the whole drawing. Their draw order is `order`, which is above all wipeouts.
    EditContext(Document& document, UndoRecord& record, std::uint64_t& next_id,
                std::int32_t order = 0)
        : document_(document), record_(record), next_id_(next_id), order_(order) {}
    EditContext(const EditContext&) = delete;
    EditContext& operator=(const EditContext&) = delete;

    const Document& document() const { return document_; }
    const Changes& changes() const { return changes_; }
    /// Ends an edit and returns what it has changed. An object or a table with the same content as
    /// before doesn't count as changed, and is removed from the undo step.
    Changes take_changes();
    const UndoRecord& record() const { return record_; }
    /// Makes this edit the last one of the undo step. The next edit of the running command begins a
    /// new step.
    void end_step() { step_has_ended_ = true; }
    bool step_has_ended() const { return step_has_ended_; }

    // --- entities ---
    /// Returns a new entity with the current layer, colour, linetype and lineweight, without adding
    /// it to the drawing. A wipeout, or a reference to a block with a wipeout, gets a draw order
    /// above all other objects.
    Entity new_entity(Geom geom) const;
    EntityIndex add_entity(Entity entity);
    /// Adds many entities, on all cores. Returns their slots.
    std::vector<EntityIndex> add_entities(std::vector<Entity> entities);
    /// Throws a std::bad_alloc if there isn't enough memory for `count` more entities, including
    /// their display and the text of a saved file. To be called before the entities are made.
    static void expect_entities(std::size_t count);
    EntityIndex add_new_entity(Geom geom) { return add_entity(new_entity(std::move(geom))); }
    /// Adds an entity with the geometry `part`, which was cut from the entity `whole` or made from
    /// it. The new entity has the properties of `whole`.
    EntityIndex add_part(const Entity& whole, Geom part);
    void replace_entity(std::size_t index, Entity entity);
    void set_geom(std::size_t index, Geom geom);
    /// Sets the geometry of an entity to `part`, the part that is left after the entity was cut.
    void keep_part(std::size_t index, Geom part);
    /// Replaces an entity by the pieces into which it was cut. The first piece takes the slot of
    /// the entity. The others are added as new entities with the same properties. If there are no
    /// pieces, erases the entity.
    void replace_with_paths(std::size_t index, const std::vector<Path>& pieces);
    void erase_entity(std::size_t index);
    /// Erases many entities, on all cores.
    void erase_entities(std::vector<EntityIndex> indices);
    /// Calls `change(entity)` for many entities, on several threads at once. Skips empty slots.
    /// `change` must not erase the entity.
    void change_entities(const std::vector<EntityIndex>& indices,
                         const std::function<void(Entity&)>& change);
    /// Changes colours, linetypes and lineweights of many entities, and nothing else. The display
    /// is updated much faster than after other changes.
    void change_looks(const std::vector<EntityIndex>& indices,
                      const std::function<void(Entity&)>& change);
    /// Gives an object a new id, because another object has the same one. Returns false for an
    /// empty slot.
    bool give_new_id(std::size_t index);
    /// Notes that the whole model was scaled by `factor`, including all distances between objects.
    void note_growth(double factor);
    /// Stores the present content of a slot in the undo step. To be called before a slot is changed
    /// without the functions of this class.
    void record_undo(std::size_t index);

    // --- layers, layouts, settings and blocks ---
    /// Returns the list of layers, so that the caller can change it. First stores a copy of the
    /// list in the undo step.
    std::vector<Layer>& layers_mut();
    void set_current_layer(std::uint32_t layer);
    /// Returns the list of layouts, so that the caller can change it. First stores a copy of the
    /// list in the undo step.
    std::vector<Layout>& layouts_mut();
    /// Adds a layout at the end of the list, and gives its objects new ids.
    void add_layout(Layout layout);
    void give_missing_ids(Layout& layout);
    /// Stores a setting that consists of several values, such as a style. For single values use the
    /// functions of `model/settings.h`.
    void set_setting(std::string_view key, Json value);
    /// Stores a setting that UNDO doesn't restore, because it isn't part of the drawn content. An
    /// example is the value that a command offers as its default next time.
    void remember_setting(std::string_view key, Json value);
    void erase_setting(std::string_view key);
    void set_settings(Props settings);
    /// Sets the colour, linetype and lineweight of new objects. UNDO doesn't restore the previous
    /// colour, linetype and lineweight.
    void remember_current_props(const Document::NewCurrentProps& props);
    /// Stores a block definition under this name. If `block` is absent, erases the definition.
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
    Changes first_;  // tables changed by this edit, but by no earlier edit of the undo step
    bool first_objects_ = record_.before.empty();
    bool step_has_ended_ = false;
};

}  // namespace quv
