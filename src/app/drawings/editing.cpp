#include <algorithm>
#include <atomic>
#include <new>

#include "app/app.h"
#include "app/drawings/carry_over.h"
#include "app/drawings/old_sizes.h"
#include "app/drawings/steps.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/tasks.h"
#include "base/text.h"
#include "model/geometry/geom.h"
#include "model/layouts/title_block.h"
#include "platform/memory.h"
#include "platform/memory_reclaimer.h"

namespace quv {
namespace {

/// Whether the coordinates of all objects in these slots are finite. A file can't hold infinite
/// coordinates, so such objects would be lost.
bool all_finite(const Document& document, const std::vector<EntityIndex>& slots) {
    std::atomic<bool> all = true;
    tasks::for_each_index(
        slots.size(),
        [&](std::size_t i) {
            const Entity* entity = document.entity(slots[i]);
            if (entity && !geom::all_finite(entity->geom)) all = false;
        },
        4096);
    return all;
}

void close_record(Drawing& on, UndoRecord& step) { step.close(on.space_of(step).doc); }

/// Adapts the views of the model after its unit has changed, so that they go on showing the same
/// objects at the same size.
void scale_views(Drawing& on, double factor) {
    const auto grow = [factor](P& center, double& scale) {
        center = center * factor;
        scale = std::clamp(scale / factor, View::min_scale, View::max_scale);
    };
    // While the user edits a viewport, `model.view` is calculated from that viewport. `model_view`
    // is the view that model space had before, and that it gets back when the user leaves the
    // viewport. So `model_view` is the view to adapt.
    View& view = on.in_viewport() ? on.sheet->inside->model_view : on.model.view;
    grow(view.center, view.scale);
    for (std::optional<Camera>& tile : on.model.tiles.cameras) {
        if (tile) grow(tile->center, tile->scale);
    }
}

/// Returns an undo step, and leaves an empty step with the same label in its place, for the edits
/// that follow.
UndoRecord move_out(UndoRecord& step) {
    return std::exchange(step, UndoRecord{.label = step.label, .sheet = step.sheet});
}

/// Removes the newest undo step from the list and returns it, if the step belongs to the series of
/// edits `run`. Returns nothing if anything else was done since.
std::optional<UndoRecord> reopen(Drawing& on, EditRun run, std::optional<LayoutNumber> sheet) {
    if (!on.open_record.empty()) return std::nullopt;
    return on.shown_steps().reopen(run, sheet);
}

void tell_forgotten(App& app, std::size_t steps) {
    if (steps == 0) return;
    app.say(steps == 1
                ? "The oldest step cannot be undone anymore because memory ran low."
                : message("The {} oldest steps cannot be undone anymore because memory ran low.",
                          steps));
}

/// Whether an undo step has created an object, or has moved it to another layer. `slot` is the
/// index of the object in the document. Layers are compared by their names: after a layer was
/// deleted, its index belongs to another layer.
bool came_to_layer(const UndoRecord& step, const Document& document, std::size_t slot) {
    const Entity *before = step.before.find(slot), *now = document.entity(slot);
    if (!before || before->layer == now->layer) return !before;
    const std::vector<Layer>& layers = step.layers ? step.layers->before.layers : document.layers;
    return before->layer >= layers.size() ||
           layers[before->layer].name != document.layer_of(*now).name;
}

/// Returns a hidden layer if an edit has drawn objects on it or moved objects to it. Returns null
/// if any of the drawn or moved objects are on a visible layer.
const Layer* hidden_layer_of_new(const UndoRecord& step, const Document& document,
                                 std::span<const EntityIndex> slots) {
    const auto has_come = [&](bool to_shown_layer) {
        return std::ranges::find_if(slots, [&, to_shown_layer](EntityIndex slot) {
            const Entity* entity = document.entity(slot);
            if (!entity) return false;
            const Layer& layer = document.layer_of(*entity);
            const auto number = document.layer_index(*entity);
            const bool shows = layer.shown() && !document.hidden_layers.contains(number);
            return shows == to_shown_layer && came_to_layer(step, document, slot);
        });
    };
    const auto unseen = has_come(false);
    if (unseen == slots.end() || has_come(true) != slots.end()) return nullptr;
    return &document.layer_of(*document.entity(*unseen));
}

/// Tells the user if he draws on a hidden layer, once for each command.
void tell_of_hidden_layer(App& app, const Document& document, const UndoRecord& step,
                          std::span<const EntityIndex> slots) {
    App::ActiveCommand* command =
        &step == &app.drawing().open_record && app.active ? &*app.active : nullptr;
    if (command && command->told_of_hidden_layer) return;
    const Layer* layer = hidden_layer_of_new(step, document, slots);
    if (!layer) return;
    app.say(message("Layer {} is {}, so the objects on it are hidden.", layer->name,
                    layer->on ? "frozen" : "off"));
    if (command) command->told_of_hidden_layer = true;
}

/// Stores the value that `Drawing::changes` has before an undo step. If the edits of the step
/// cancel each other out, the drawing gets this value back, and so counts as unchanged. To be
/// called before each edit of the step.
void note_state_before(const Drawing& on, UndoRecord& step) {
    if (step.empty()) {
        step.state_before = on.changes;
    } else if (step.state_after != on.changes) {
        // Something other than this step has changed the drawing, too, so it will count as changed.
        step.state_before.reset();
    }
}

/// Stores in an undo step the number of the drawing's state after an edit. Each edit gives the
/// drawing a new number (`Drawing::changes`). But if the edits of the step have cancelled each
/// other out, the drawing gets back the number from before the step, and so counts as unchanged.
void note_state_after(Drawing& on, UndoRecord& step, const Changes& changes) {
    if (changes.remembered) step.state_before.reset();
    if (step.empty() && step.state_before) on.changes = *step.state_before;
    step.state_after = on.changes;
}

/// Whether a change may concern what title blocks show: names, scales, and texts that the user has
/// typed into a title block.
bool may_show_in_title_blocks(const Space& changed, const Changes& changes) {
    if (changes.everything || changes.layouts || changes.settings) return true;
    return changed.doc.paper_space && std::ranges::any_of(changes.slots, [&](EntityIndex slot) {
               const Entity* entity = changed.doc.entity(slot);
               return entity && layout::is_title_block_part(*entity);
           });
}

/// Undoes everything that an open undo step has done so far, and updates the scene.
void take_back(App& app, UndoRecord& step) {
    Drawing& on = app.drawing();
    const std::optional<std::uint64_t> state = step.state_before;
    UndoRecord whole = move_out(step);
    // If the failed edit has changed the unit of the drawing, the views still fit the old unit. So
    // they must not be converted back.
    whole.growth = 1;
    close_record(on, whole);
    carry_over(on, on.space_of(whole));
    Space& restored = on.whole_drawing_space();
    const Changes back = restore(restored.doc, whole, Half::Before);
    // Frees the memory of the new objects first. If the scene was only half updated, it is built
    // anew and may need all of that memory.
    whole = {};
    platform::return_memory();
    app.update_after_change(restored, back);
    sheets::stay_with_drawing(app);
    if (state) on.changes = *state;
}

}  // namespace

bool App::edit(std::string label, const Edit& change, std::optional<EditRun> run) {
    return edit_on(drawing().edited_sheet(), std::move(label), change, run);
}

bool App::edit_drawing(std::string label, const Edit& change, std::optional<EditRun> run) {
    return edit_on({}, std::move(label), change, run);
}

bool App::take_back(EditRun run) {
    Drawing& on = drawing();
    std::optional<UndoRecord> step = reopen(on, run, on.edited_sheet());
    // `reopen` finds only undo steps that belong to the given sheet. The steps that `edit_drawing`
    // makes belong to no sheet.
    if (!step) step = reopen(on, run, {});
    if (!step) return false;
    note_state_before(on, *step);
    quv::take_back(*this, *step);
    on.shown_steps().drop({.run = run});
    return true;
}

bool App::edit_on(std::optional<LayoutNumber> sheet, std::string label, const Edit& change,
                  std::optional<EditRun> run) {
    Drawing& on = drawing();
    // The undo step of a running command ends before this edit, so that the list has all steps in
    // the order in which they were made. If this edit changes nothing, the command's step goes on
    // instead.
    UndoRecord& command = on.open_record;
    const bool ends_another = !command.empty();
    if (ends_another) close_record(on, command);
    std::optional<UndoRecord> last = run ? reopen(on, *run, sheet) : std::nullopt;
    UndoRecord step =
        last ? std::move(*last) : UndoRecord{.label = std::move(label), .sheet = sheet, .run = run};
    const bool made = make(step, change);
    if (ends_another && !step.empty()) active->last_step = add_step(move_out(command));
    close_step(std::move(step));
    return made;
}

void App::as_one_step(const std::function<void()>& work) {
    const EditRun run;
    one_step_ = run;
    joins_steps_ = true;
    work();
    joins_steps_ = false;
    for (const auto& open : drawings) {
        open->steps.join(run);
        if (open->block) open->block->steps.join(run);
    }
    // A command may still be running, and its undo step unfinished. With the same `run`, one UNDO
    // takes back this step and the finished ones together.
    if (!drawing().open_record.empty()) drawing().open_record.run = run;
}

bool App::make(UndoRecord& step, const Edit& change) {
    Space& on = drawing().space_of(step);
    std::string_view why_not = bad_input;
    const std::size_t said = log.size();
    note_state_before(drawing(), step);
    std::size_t forgotten = 0;
    const auto make_room = [&](std::size_t missing) {
        const RoomMade made = steps::make_room(*this, missing);
        forgotten += made.steps;
        return made.bytes;
    };
    try {
        const platform::MemoryLimit limit;
        const platform::MemoryReclaimer memory_reclaimer(make_room);
        EditContext edit(on.doc, step, drawing().model.doc.next_id,
                         on.scene.order_above_wipeouts());
        change(edit);
        // Constraints may change other objects after this edit, for example to keep two lines
        // parallel. These changes belong to the same undo step as the edit, so UNDO takes back
        // everything together. Only objects of the model have constraints. If the edit has
        // converted the model to another unit (`growth` is not 1), all constraints are still met.
        if (&on.doc == &drawing().model.doc && edit.changes().growth == 1) {
            const Result<std::string> followed = drawing().constraints.enforce(edit);
            const std::string told = followed ? *followed : followed.reason();
            if (!told.empty() && std::exchange(step.last_constraint_message, told) != told)
                say(Failure{told});
        }
        const Changes changes = edit.take_changes();
        if (all_finite(on.doc, changes.slots)) {
            update_after_change(on, changes);
            // The drawing and its open sheet each have a list of the sheet's objects, and both
            // lists share their memory. An edit copies the objects that it touches, even if it
            // changes nothing in the end. `carry_over` puts these copies into the other list, too,
            // so that the memory is shared again.
            if (changes.none()) carry_over(drawing(), on);
            note_state_after(drawing(), step, changes);
            tell_of_hidden_layer(*this, on.doc, step, changes.slots);
            tell_forgotten(*this, forgotten);
            if (edit.step_has_ended() && !step.empty())
                active->last_step = close_step(move_out(step));
            return true;
        }
    } catch (const std::bad_alloc&) {
        why_not = platform::not_enough_memory;
    }
    quv::take_back(*this, step);
    log.resize(std::min(said, log.size()));  // removes messages such as "5 objects copied."
    tell_forgotten(*this, forgotten);
    say(Failure{std::string(why_not)});
    return false;
}

void App::update_after_change(Space& changed, const Changes& changes) {
    if (changes.none()) return;
    drawing().note_change();
    if (changes.layers || changes.layouts) sheets::hide_frozen_layers(drawing());
    if (changes.growth != 1) scale_views(drawing(), changes.growth);
    show_changes(changed, changes);
    const auto carry = [&](const Space& edited) {
        const auto [other, carried] = carry_over(drawing(), edited);
        if (other && !carried.none()) show_changes(*other, carried);
    };
    carry(changed);
    Document& doc = drawing().model.doc;
    if (may_show_in_title_blocks(changed, changes) && layout::update_cells(doc.layouts, doc))
        carry(drawing().model);
}

void App::show_changes(Space& on, const Changes& changes) {
    on.scene.apply(on.doc, changes, toggles);
    on.usage.follow(changes);
    if (changes.layers || changes.everything) on.layers_version = next_render_serial();
    if (changes.everything) return on.selection.clear();
    if (on.selection.empty()) return;
    // Objects that don't show any more leave the selection. Otherwise DELETE would erase them
    // unseen.
    const auto is_gone = [&](EntityIndex slot) {
        const Entity* entity = on.doc.entity(slot);
        return !entity || !on.doc.is_visible(*entity);
    };
    const bool lost_some =
        changes.layers || changes.layouts || std::ranges::any_of(changes.slots, [&](auto slot) {
            return on.selection.contains(slot) && is_gone(slot);
        });
    if (!lost_some) return;
    Picks left = on.selection.indices();
    if (std::erase_if(left, is_gone) > 0) on.selection.set(std::move(left));
}

std::uint64_t App::close_step(UndoRecord step) {
    if (step.empty()) {
        drawing().shown_steps().drop(step);
        return 0;
    }
    close_record(drawing(), step);
    return add_step(std::move(step));
}

std::uint64_t App::add_step(UndoRecord step) {
    tell_old_sizes(*this, step);
    if (joins_steps_) step.run = one_step_;
    const std::uint64_t number = step.number;
    const bool ends_run = one_step_ && step.run == one_step_ && !joins_steps_;
    UndoStack& steps = drawing().shown_steps();
    steps.push(std::move(step));
    if (ends_run) steps.join(*one_step_);
    steps::keep_within_memory(*this);
    return number;
}

}  // namespace quv
