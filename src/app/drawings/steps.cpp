#include "app/drawings/steps.h"

#include "app/app.h"
#include "app/sheets/sheets.h"
#include "base/text.h"
#include "platform/memory.h"

namespace quv::steps {
namespace {

/// Takes the newest step of one list to the other.
void travel(App& app, std::deque<UndoRecord>& from, std::deque<UndoRecord>& to, Half half,
            std::string_view way) {
    if (from.empty()) return app.say(message("Nothing to {}.", ascii_lower(way)));
    to.push_back(std::move(from.back()));
    from.pop_back();
    go(app, to.back(), half);
    app.space().selection.clear();
    app.say(message("{} {}", way, to.back().label));
    keep_within_memory(app);
}

}  // namespace

void go(App& app, const UndoRecord& step, Half half) {
    Space& whole = app.drawing().whole();
    app.follow(whole, restore(whole.doc, step, half));
    sheets::stay_with_drawing(app);
}

void undo(App& app) {
    app.cancel();
    UndoStack& steps = app.drawing().shown_steps();
    travel(app, steps.undo, steps.redo, Half::Before, "Undo");
}

void redo(App& app) {
    app.cancel();
    UndoStack& steps = app.drawing().shown_steps();
    travel(app, steps.redo, steps.undo, Half::After, "Redo");
}

void keep_within_memory(App& app) {
    std::vector<UndoStack*> stacks;
    for (const auto& drawing : app.drawings) {
        stacks.push_back(&drawing->steps);
        if (drawing->block) stacks.push_back(&drawing->block->steps);
    }
    keep_within(stacks, platform::whole_memory() / 4);
}

}  // namespace quv::steps
