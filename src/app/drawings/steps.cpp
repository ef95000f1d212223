#include "app/drawings/steps.h"

#include "app/app.h"
#include "app/input/recorder.h"
#include "app/layers/layer_edits.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/text.h"
#include "platform/memory.h"

namespace quv::steps {
namespace {

/// Viewports that go with a step come back as they were left: zooming there is no step.
void note_views(const Document& drawing, UndoRecord& step, Half half) {
    if (!step.layouts) return;
    auto& [before, after] = *step.layouts;
    std::vector<Layout>& present = half == Half::Before ? after : before;
    const std::vector<Layout>& wanted = half == Half::Before ? before : after;
    for (Layout& layout : present) {
        const Layout* now = layout::numbered(drawing.layouts, layout.number);
        if (!now) continue;
        const Layout* left = layout::numbered(wanted, layout.number);
        const std::size_t end = std::min(layout.viewports.size(), now->viewports.size());
        for (std::size_t i = left ? left->viewports.size() : 0; i < end; ++i) {
            const layout::ViewportView view = layout::view_of(now->viewports[i]);
            if (view == layout::view_of(layout.viewports[i])) continue;
            layout::write_view(layout, i, view, drawing.unit_factor());
        }
    }
}

/// Takes the newest step of one list to the other.
void travel(App& app, std::deque<UndoRecord>& from, std::deque<UndoRecord>& to, Half half,
            std::string_view way) {
    if (from.empty()) return app.say(message("Nothing to {}.", ascii_lower(way)));
    to.push_back(std::move(from.back()));
    from.pop_back();
    sheets::viewport_edit_sync_view(app);
    note_views(app.drawing().whole().doc, to.back(), half);
    const layers::Pen pen = layers::pen(app);
    go(app, to.back(), half);
    app.recorder->follow(to.back(), half);
    app.space().selection.clear();
    app.say(message("{} {}", way, to.back().label));
    layers::tell_if_hidden(app, pen);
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
