#include <algorithm>

#include "app/app.h"
#include "base/text.h"

namespace quv {

void App::edit(std::string label, const Edit& change, std::optional<EditRun> run) {
    Drawing& on = drawing();
    // What is changed while a command is under way joins its step: undone one
    // after the other, two steps that overlap in time would not fit together.
    if (active && !on.open_record.empty()) return make(on.open_record, change);
    std::optional<UndoRecord> step;
    if (run) step = on.shown_steps().reopen(*run);
    if (!step) step = UndoRecord{.label = std::move(label), .run = run};
    make(*step, change);
    close_step(std::move(*step));
}

void App::make(UndoRecord& step, const Edit& change) {
    Drawing& on = drawing();
    EditContext edit(on.space().doc, step, on.model.doc.next_id);
    change(edit);
    // Here is the place of what follows edited objects. It goes through the same
    // context, so that UNDO takes it back together with the edit.
    follow(edit.take_changes());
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

void App::close_step(UndoRecord step) {
    if (step.empty()) return;
    step.close(space().doc);
    drawing().shown_steps().push(std::move(step));
}

namespace {

/// Takes the newest step of one list to the other.
void travel(App& app, std::deque<UndoRecord>& from, std::deque<UndoRecord>& to, Half half,
            std::string_view way) {
    if (from.empty()) return app.say(message("Nothing to {}.", ascii_lower(way)));
    to.push_back(std::move(from.back()));
    from.pop_back();
    app.follow(restore(app.space().doc, to.back(), half));
    app.set_selection({});
    app.say(message("{} {}", way, to.back().label));
}

}  // namespace

void App::undo() {
    cancel_command();
    UndoStack& steps = drawing().shown_steps();
    travel(*this, steps.undo, steps.redo, Half::Before, "Undo");
}

void App::redo() {
    cancel_command();
    UndoStack& steps = drawing().shown_steps();
    travel(*this, steps.redo, steps.undo, Half::After, "Redo");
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
