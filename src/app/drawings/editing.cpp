#include <algorithm>

#include "app/app.h"
#include "base/text.h"

namespace quv {

void App::edit(std::string label, const std::function<void(EditContext&)>& change) {
    // What is changed while a command is under way joins its step: undone one
    // after the other, two steps that overlap in time would not fit together.
    UndoRecord& open = drawing().open_record;
    const bool joins = active && !open.empty();
    UndoRecord own;
    own.label = std::move(label);
    EditContext context(space().doc, joins ? open : own, drawing().model.doc.next_id);
    change(context);
    follow(context.take_changes());
    if (!joins) close_step(std::move(own));
}

void App::close_step(UndoRecord record) {
    if (record.empty()) return;
    record.close(space().doc);
    drawing().shown_steps().push(std::move(record));
}

void App::undo() {
    cancel_command();
    UndoStack& steps = drawing().shown_steps();
    if (steps.undo.empty()) return say("Nothing to undo.");
    UndoRecord record = std::move(steps.undo.back());
    steps.undo.pop_back();
    follow(restore(space().doc, record, Half::Before));
    set_selection({});
    say(message("Undo {}", record.label));
    steps.redo.push_back(std::move(record));
}

void App::redo() {
    cancel_command();
    UndoStack& steps = drawing().shown_steps();
    if (steps.redo.empty()) return say("Nothing to redo.");
    UndoRecord record = std::move(steps.redo.back());
    steps.redo.pop_back();
    follow(restore(space().doc, record, Half::After));
    set_selection({});
    say(message("Redo {}", record.label));
    steps.undo.push_back(std::move(record));
}

void App::follow(const Changes& changes) {
    if (changes.none()) return;
    ++drawing().changes;
    Space& on = space();
    on.scene.apply(on.doc, changes, toggles);
    if (changes.everything) return set_selection({});
    const bool lost_some = std::ranges::any_of(changes.slots, [&](EntityIndex slot) {
        return on.selection.contains(slot) && !on.doc.entity(slot);
    });
    if (lost_some) {
        Picks left = on.selection.indices();
        std::erase_if(left, [&](EntityIndex index) { return !on.doc.entity(index); });
        set_selection(std::move(left));
    }
}

void App::set_selection(Picks picks) { space().selection.set(std::move(picks)); }

void App::pick_with_groups(Picks picked, bool shift) {
    picked = with_groups(space().doc, std::move(picked), filter);
    // A command that asks for objects gathers them, whatever PICKADD says.
    space().selection.pick(picked, {.shift = shift, .add = pick_add || active});
}

Picks App::selectable() const {
    const Document& doc = space().doc;
    return doc.indices_matching([&](const Entity& entity) {
        return doc.is_visible(entity) && !filtered_out(entity, filter);
    });
}

}  // namespace quv
