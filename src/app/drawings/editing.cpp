#include <algorithm>

#include "app/app.h"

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
    if (changes.everything) return on.selection.clear();
    const bool lost_some = std::ranges::any_of(changes.slots, [&](EntityIndex slot) {
        return on.selection.contains(slot) && !on.doc.entity(slot);
    });
    if (lost_some) {
        Picks left = on.selection.indices();
        std::erase_if(left, [&](EntityIndex index) { return !on.doc.entity(index); });
        on.selection.set(std::move(left));
    }
}

void App::close_step(UndoRecord step) {
    if (step.empty()) return;
    step.close(space().doc);
    drawing().shown_steps().push(std::move(step));
}

}  // namespace quv
