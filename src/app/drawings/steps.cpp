#include "app/drawings/steps.h"

#include <algorithm>

#include "app/app.h"
#include "app/input/recorder.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/text.h"
#include "model/layers/layer_names.h"
#include "platform/memory.h"

namespace quv::steps {
namespace {

/// Stores the present zoom and position of each viewport in an undo step. To be called before UNDO
/// or REDO of the step, so that the opposite command can bring this view back.
void store_present_views(const Document& drawing, UndoRecord& step, Half half) {
    if (!step.layouts) return;
    auto& [before, after] = *step.layouts;
    std::vector<Layout>& present = half == Half::Before ? after : before;
    const std::vector<Layout>& wanted = half == Half::Before ? before : after;
    for (Layout& layout : present) {
        const Layout* now = layout::find_by_number(drawing.layouts, layout.number);
        if (!now) continue;
        const Layout* other = layout::find_by_number(wanted, layout.number);
        const std::size_t staying = other ? other->viewports.size() : 0;
        const double growth = half == Half::Before ? 1 / step.growth : step.growth;
        for (std::size_t i = 0; i < std::min(layout.viewports.size(), now->viewports.size()); ++i) {
            Viewport& viewport = layout.viewports[i];
            if (i < staying && layout::keeps_view(viewport, other->viewports[i], growth)) continue;
            const layout::ViewportView view = layout::view_of(now->viewports[i]);
            layout::set_view(viewport, view);
        }
    }
}

/// Keeps the current layer when a step is undone or redone, since choosing a layer is no step. If
/// UNDO removes the current layer, REDO makes it the current one again.
void keep_current_layer(const Document& drawing, UndoRecord& step, Half half) {
    if (!step.layers) return;
    auto& [before, after] = *step.layers;
    LayerTable &present = half == Half::Before ? after : before,
               &wanted = half == Half::Before ? before : after;
    if (drawing.current_layer == present.current) return;
    present.current = drawing.current_layer;
    const auto place =
        layer_names::find_again(drawing.layers, drawing.current_layer, wanted.layers);
    if (place && !wanted.layers[*place].frozen) wanted.current = *place;
}

/// Returns the sheets on which an undo step has changed something visible. An empty value stands
/// for model space.
std::vector<std::optional<LayoutNumber>> places_of(const UndoRecord& step) {
    std::vector<std::optional<LayoutNumber>> places;
    if (!step.before.empty()) places.push_back(step.sheet);
    // A change of settings, layers or blocks concerns every sheet, so no particular sheet is listed
    // for it.
    if (!step.layouts || step.settings || step.layers || step.blocks) return places;
    for (const Layout& layout : step.layouts->after) {
        const Layout* before = layout::find_by_number(step.layouts->before, layout.number);
        if (before &&
            !(before->viewports == layout.viewports && before->entities.same(layout.entities))) {
            places.push_back(layout.number);
        }
    }
    return places;
}

/// Returns the end of a message, which tells where an undo step has changed something: " on A-03"
/// or " in model space". Returns an empty text if the user sees the change.
std::string elsewhere(const Drawing& on, const UndoRecord& step) {
    const std::vector<std::optional<LayoutNumber>> places = places_of(step);
    const auto is_seen = [&](std::optional<LayoutNumber> place) {
        return place == on.edited_sheet() || (on.in_viewport() && place == on.sheet->layout);
    };
    if (places.empty() || std::ranges::any_of(places, is_seen)) return {};
    std::vector<std::string> sheets;
    for (const std::optional<LayoutNumber>& place : places) {
        if (!place) return " in model space";
        const Layout* layout = layout::find_by_number(on.model.doc.layouts, *place);
        if (layout && std::ranges::count(sheets, layout->name) == 0) sheets.push_back(layout->name);
    }
    return sheets.empty() ? "" : " on " + join(sheets, ", ");
}

/// Undoes or redoes a step: moves the newest step of `from` to `to`, and puts the drawing back to
/// the state before or after the step, as `half` says. `way` is "Undo" or "Redo".
void undo_or_redo(App& app, std::deque<UndoRecord>& from, std::deque<UndoRecord>& to, Half half,
                  std::string_view way) {
    if (from.empty()) return app.say(Failure{message("Nothing to {}.", ascii_lower(way))});
    to.push_back(std::move(from.back()));
    from.pop_back();
    sheets::viewport_edit_sync_view(app);
    store_present_views(app.drawing().whole_drawing_space().doc, to.back(), half);
    keep_current_layer(app.drawing().whole_drawing_space().doc, to.back(), half);
    go(app, to.back(), half);
    app.recorder->follow(to.back(), half);
    app.space().selection.clear();
    app.say(message("{} {}{}", way, to.back().label, elsewhere(app.drawing(), to.back())));
    keep_within_memory(app);
}

/// Goes back by one answer in a command whose preview looks like finished objects, such as HATCH.
/// Answers the prompt with the option "Undo", as if the user had typed it: this removes the last
/// picked area. If the present prompt has no such option, answers with Enter, which leads back to
/// the prompt for areas.
void go_back_by_one(App& app) {
    const CommandInput last_area = Option{"Undo"};
    const Prompt& prompt = app.active->command.prompt();
    app.feed(prompt.objection_to(last_area, app.space().doc) ? Enter{} : last_area);
}

}  // namespace

void go(App& app, const UndoRecord& step, Half half) {
    Space& whole = app.drawing().whole_drawing_space();
    app.update_after_change(whole, restore(whole.doc, step, half));
    sheets::stay_with_drawing(app);
    sheets::keep_edited_view(app);
}

void undo(App& app) {
    if (app.active && app.active->command.prompt().shows_as_drawn) return go_back_by_one(app);
    Drawing& on = app.drawing();
    const bool only_ends = app.active && app.active->last_step == 0 && on.open_record.empty();
    const std::uint64_t changes = on.changes;
    app.cancel();
    if (only_ends && on.changes == changes) return;
    UndoStack& steps = on.shown_steps();
    undo_or_redo(app, steps.undo, steps.redo, Half::Before, "Undo");
}

void redo(App& app) {
    app.end_for_next_command();
    UndoStack& steps = app.drawing().shown_steps();
    undo_or_redo(app, steps.redo, steps.undo, Half::After, "Redo");
}

bool can_undo(App& app) { return app.active || !app.drawing().shown_steps().undo.empty(); }

bool can_redo(App& app) {
    return !app.drawing().shown_steps().redo.empty() && app.drawing().open_record.empty();
}

namespace {

std::vector<UndoStack*> all_stacks(App& app) {
    std::vector<UndoStack*> stacks;
    for (const auto& drawing : app.drawings) {
        stacks.push_back(&drawing->steps);
        if (drawing->block) stacks.push_back(&drawing->block->steps);
    }
    return stacks;
}

}  // namespace

void keep_within_memory(App& app) { keep_within(all_stacks(app), platform::whole_memory() / 4); }

RoomMade make_room(App& app, std::size_t bytes) { return quv::make_room(all_stacks(app), bytes); }

}  // namespace quv::steps
