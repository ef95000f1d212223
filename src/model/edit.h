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

// The one way to change an open drawing: through an EditContext, which notes
// what was there before in the open UndoRecord and says what has changed.
namespace quv {

struct Path;

/// What an edit, an undo, a redo or a load has changed. Scene, selection and
/// caches follow this value alone.
struct Changes {
    std::vector<EntityIndex> slots;  // any order, doubles allowed until `settle`
    bool everything = false;         // another drawing stands here now
    bool layers = false;
    bool blocks = false;
    bool settings = false;
    bool layouts = false;
    bool remembered = false;  // what is offered next time, which UNDO leaves alone
    /// The whole model counts in another unit now and has grown with it: views go along.
    double growth = 1;
    /// Colours, linetypes, visibility: boxes and draw order stay as they are.
    bool only_looks = false;

    bool none() const {
        return slots.empty() && !everything && !layers && !blocks && !settings && !layouts &&
               !remembered;
    }
    /// Ascending slots, each once.
    void settle();
    void add(const Changes& more);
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

/// A run of edits that are one step together: a slider that is dragged, a text that
/// is typed letter by letter. Each one made is another run; keep it while it lasts.
class EditRun {
  public:
    EditRun();
    friend bool operator==(EditRun, EditRun) = default;

  private:
    std::uint64_t number_;
};

/// One undoable step. UNDO uses the before halves, REDO the after halves.
struct UndoRecord {
    std::string label;
    /// On which sheet the objects stand that its halves hold; in the model without one.
    std::optional<LayoutNumber> sheet;
    std::optional<EditRun> run;
    /// By how much it let the whole model grow.
    double growth = 1;
    /// Why constraints could not be met, which is said once for all edits of a step.
    std::string objection;
    /// How many dimensions it has left behind, as the user was told (`tell_old_sizes`).
    std::size_t old_sizes = 0;
    SlotHistory before;
    SlotHistory after;
    std::optional<BeforeAndAfter<Props>> settings;
    std::optional<BeforeAndAfter<LayerTable>> layers;
    std::optional<BeforeAndAfter<std::vector<Layout>>> layouts;
    std::optional<BeforeAndAfter<BlockMap>> blocks;

    /// How much memory its halves take while they do not show in the drawing.
    std::size_t bytes_before = 0, bytes_after = 0;
    /// When it was made, counted over all drawings: where steps were joined, the first and
    /// the last of them.
    std::uint64_t first_number = 0, number = 0;
    /// Which state of the drawing it began with, unless something else has changed that since,
    /// and which one it has led to.
    std::optional<std::uint64_t> state_before;
    std::uint64_t state_after = 0;

    bool has_tables() const { return settings || layers || layouts || blocks; }
    bool empty() const { return before.empty() && !has_tables(); }
    /// Captures the state after the step beside the state before it.
    void close(const Document& document);
    /// Of two closed steps it becomes one.
    void join(const UndoRecord& later);
    void weigh();
};

struct UndoStack {
    static constexpr std::size_t limit = 200;
    std::deque<UndoRecord> undo;  // the newest last
    std::deque<UndoRecord> redo;  // the next to redo last
    /// What could be redone when the newest run of edits began.
    struct {
        std::optional<EditRun> run;
        std::deque<UndoRecord> redo;
    } before_run;

    /// The memory of all steps.
    std::size_t bytes() const;
    /// Adds a closed record and empties the redo list.
    void push(UndoRecord record);
    /// Instead of `push`, when all is as it was before the step: if its run has left no other one,
    /// what could be redone before can be again.
    void drop(const UndoRecord& empty);
    /// Takes the newest step back if it belongs to this run, on the same sheet, and nothing was
    /// undone since: edit on through the record, close it and push it again.
    std::optional<UndoRecord> reopen(EditRun run, std::optional<LayoutNumber> sheet);
    /// Of the newest steps that belong to this run, those in a row on one sheet become one.
    void join(EditRun run);
};

/// Lets go of the oldest steps of several drawings until the others take no more than
/// this. The newest of each stays, and what was undone last.
void keep_within(std::span<UndoStack* const> stacks, std::size_t bytes);

/// Puts a drawing back to before (or after) a record and says what changed. How
/// viewports look at the model stays as it is, unless the step itself has changed it.
enum class Half { Before, After };
Changes restore(Document& document, const UndoRecord& record, Half half);

/// What commands, palettes, dialogs and constraints edit through. It never
/// refuses; whether a layer is locked is the caller's question.
class EditContext {
  public:
    EditContext(Document& document, UndoRecord& record)
        : EditContext(document, record, document.next_id) {}
    /// For a sheet or a block that is open: ids come from the drawing to which it belongs.
    /// `order` is the draw order of new entities, above all that covers others.
    EditContext(Document& document, UndoRecord& record, std::uint64_t& next_id,
                std::int32_t order = 0)
        : document_(document), record_(record), next_id_(next_id), order_(order) {}
    EditContext(const EditContext&) = delete;
    EditContext& operator=(const EditContext&) = delete;

    const Document& document() const { return document_; }
    const Changes& changes() const { return changes_; }
    /// Once the edit is complete. What was stored as it had been counts neither as changed
    /// nor for the step.
    Changes take_changes();
    const UndoRecord& record() const { return record_; }
    /// What the running command does next is another undo step.
    void end_step() { step_has_ended_ = true; }
    bool step_has_ended() const { return step_has_ended_; }

    // --- entities ---
    /// An entity around a geometry with the current layer, colour, linetype and
    /// lineweight; not stored yet. One that covers others lies above everything.
    Entity new_entity(Geom geom) const;
    EntityIndex add_entity(Entity entity);
    /// Many at once, on all cores. Returns their slots.
    std::vector<EntityIndex> add_entities(std::vector<Entity> entities);
    /// For whoever will add so many: throws a std::bad_alloc now when they don't fit into
    /// memory, together with what shows them and with the text of a save.
    static void expect_entities(std::size_t count);
    EntityIndex add_new_entity(Geom geom) { return add_entity(new_entity(std::move(geom))); }
    /// A part of another entity, or what was made from it (`geom::part_of`).
    EntityIndex add_part(const Entity& whole, Geom part);
    void replace_entity(std::size_t index, Entity entity);
    void set_geom(std::size_t index, Geom geom);
    /// Leaves of an entity what a cut has left.
    void keep_part(std::size_t index, Geom part);
    /// The pieces into which an entity was cut: the first takes its place, the
    /// others come as entities like it. Without a piece it is erased.
    void replace_with_paths(std::size_t index, const std::vector<Path>& pieces);
    void erase_entity(std::size_t index);
    /// Many at once, on all cores.
    void erase_entities(std::vector<EntityIndex> indices);
    /// Changes many entities on all cores, passing over empty slots:
    /// `change(entity)` may do everything but empty the slot.
    void change_entities(const std::vector<EntityIndex>& indices,
                         const std::function<void(Entity&)>& change);
    /// The same for colours, linetypes and lineweights alone, which is much faster to show.
    void change_looks(const std::vector<EntityIndex>& indices,
                      const std::function<void(Entity&)>& change);
    /// For an object that shares its id with another; whether there is one.
    bool give_new_id(std::size_t index);
    /// Every object of the model is as many times as large as before, and so are the
    /// distances between them.
    void note_growth(double factor);
    /// Notes a slot before it is changed by other means.
    void record_undo(std::size_t index);

    // --- tables; each is copied into the record at its first change ---
    std::vector<Layer>& layers_mut();
    void set_current_layer(std::uint32_t layer);
    std::vector<Layout>& layouts_mut();
    /// With new ids for its objects, at the end.
    void add_layout(Layout layout);
    void give_missing_ids(Layout& layout);
    /// For the owner of a record among the settings; `model/settings.h` sets single values.
    void set_setting(std::string_view key, Json value);
    /// What is no work on the drawing, such as what a command offers again next time.
    /// UNDO leaves it alone.
    void remember_setting(std::string_view key, Json value);
    void erase_setting(std::string_view key);
    void set_settings(Props settings);
    /// Likewise the colour, linetype and lineweight of new objects.
    void remember_current_props(const Document::NewCurrentProps& props);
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
    Changes first_;  // tables that nobody had touched before in this step
    bool first_objects_ = record_.before.empty();
    bool step_has_ended_ = false;
};

}  // namespace quv
