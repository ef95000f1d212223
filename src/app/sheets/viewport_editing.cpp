/*
 * Lets the model be edited in place through a viewport, by laying the model's view over the
 * sheet's view. Entering saves the model's own view in `sheet->inside` and replaces it with the
 * one from `through_viewport`; leaving restores it. In between, data flows both ways:
 * `viewport_edit_sync_view` writes zooming and panning of the canvas into the viewport, while
 * `follow_viewport` and `keep_edited_view` bring changes of the viewport back to the canvas.
 * `inside->view` records the last view known to both sides, which is how `follow_viewport` notices
 * a change made elsewhere.
 */
#include "app/sheets/viewport_editing.h"

#include <algorithm>

#include "app/app.h"
#include "app/pointer/pointer.h"
#include "app/sheets/viewport_clip.h"
#include "base/text.h"
#include "model/geometry/geom.h"
#include "model/settings.h"

namespace quv::sheets {
namespace {

P middle_on_paper(const Viewport& viewport) {
    return {(viewport.x1 + viewport.x2) / 2, (viewport.y1 + viewport.y2) / 2};
}

/// Gives the model the look that it has in a viewport: its frozen layers and its annotation scale.
/// Null gives the look that the model has outside of viewports.
void look_as(App& app, const Viewport* viewport) {
    Drawing& on = app.drawing();
    Document& doc = on.model.doc;
    doc.viewport_anno_scale.reset();
    if (viewport) doc.viewport_anno_scale = look_through(*viewport, doc).anno_scale;
    // This reads the edited viewport from the drawing, not from the parameter. So callers must set
    // or reset `sheet->inside` before they call `look_as`.
    hide_frozen_layers(on);
    on.viewport_scenes.change_look(on.model.scene, doc, app.toggles);
}

void forget_pointer(App& app) {
    app.drawing().space().selection.clear();
    *app.cursor = {.pointer = app.cursor->pointer};
}

void write_edited_view(App& app, const layout::ViewportView& view) {
    Drawing& on = app.drawing();
    Document& doc = on.model.doc;
    // Neither the layout nor the index of the viewport is checked here. Callers must make sure
    // that the edited viewport still exists.
    Layout& layout = doc.layouts[*layout::find(doc.layouts, on.sheet->layout)];
    layout::set_view(layout.viewports[on.sheet->inside->viewport], view);
    app.update_after_change(on.model, {.layouts = true});
}

/// Tells the user if the scale of the edited viewport has changed by zooming. A small turn of the
/// mouse wheel is enough for that, and the scale on the sheet is then wrong.
void tell_zoomed_scale(App& app) {
    const Drawing& on = app.drawing();
    const Viewport* viewport = on.edited_viewport();
    if (!viewport) return;
    const double unit = on.model.doc.unit_factor();
    // Compares the labels rather than the numbers, so a change too small to alter the label gives
    // no message. Stored scales include the unit factor, which is divided out first.
    const std::string before = layout::scale_label(on.sheet->inside->chosen_scale / unit);
    const std::string now = layout::scale_label(viewport->scale / unit);
    if (now == before) return;
    app.say(
        message("Viewport scale is now {} instead of {}. Use VPSCALE to lock it.", now, before));
}

void go_back_to_sheet(App& app) {
    Drawing& on = app.drawing();
    // Copied first, because resetting `inside` destroys it. The sheet likewise has to take over
    // the canvas before the model's view is replaced, or it would get the canvas from the time
    // when editing began.
    const View model_view = on.sheet->inside->model_view;
    on.sheet->view.take_canvas_of(on.model.view);
    on.sheet->inside.reset();
    on.model.view = model_view;
    look_as(app, nullptr);
    forget_pointer(app);
}

}  // namespace

SceneLook look_through(const Viewport& viewport, const Document& model) {
    return {layers_named(model.layers, viewport.frozen_layers),
            std::max(setting::above_zero, viewport.scale / model.unit_factor()),
            setting::flag(model.settings, "annoAll"), true};
}

void hide_frozen_layers(Drawing& drawing) {
    Document& doc = drawing.model.doc;
    const Viewport* viewport = drawing.edited_viewport();
    doc.hidden_layers = viewport ? layers_named(doc.layers, viewport->frozen_layers) : LayerSet();
}

// The middle of the viewport shows the model point (cx, cy), and everything else follows from its
// distance to that middle. With 2 pixels per paper unit and a viewport scale of 0.5, the model
// gets 1 pixel per unit. If the paper's center is 10 units right of the viewport's middle, the
// model's center is 20 units right of (cx, cy): 20 pixels in both views.
View through_viewport(const Viewport& viewport, const View& paper) {
    View view = paper;
    const double scale = std::max(viewport.scale, 1e-12);
    view.scale = paper.scale * scale;
    view.center =
        P{viewport.cx, viewport.cy} + (paper.center - middle_on_paper(viewport)) * (1 / scale);
    const BBox frame = clip_of(viewport).box;
    const ScreenPoint low = paper.world_to_screen(frame.min),
                      high = paper.world_to_screen(frame.max), middle = paper.canvas.center();
    // Screen y grows downwards, so the upper edge comes from the corner with the larger y. The
    // frame is stored relative to the middle of the canvas and so stays valid when the canvas
    // changes.
    view.frame = {low.x - middle.x, high.y - middle.y, high.x - middle.x, low.y - middle.y};
    return view;
}

void viewport_edit_enter(App& app, std::size_t viewport) {
    Drawing& on = app.drawing();
    const Layout* layout = on.current_layout();
    if (!on.on_paper() || !layout || viewport >= layout->viewports.size()) return;
    app.finish();
    const Viewport& entered = layout->viewports[viewport];
    // Has to come before the next line, which overwrites the model view that is saved here.
    on.sheet->inside = {viewport, layout::view_of(entered), entered.scale, on.model.view};
    on.model.view = through_viewport(entered, on.sheet->view);
    look_as(app, &entered);
    forget_pointer(app);
    app.say(
        entered.locked
            ? "Working in the viewport (it is locked, so its view will not change). Double-click "
              "outside it or type PSPACE to go back."
            : "Working in the viewport. Zoom and pan set its view. Double-click outside it or "
              "type PSPACE to go back.");
}

void viewport_edit_exit(App& app) {
    Drawing& on = app.drawing();
    if (on.shown != Drawing::Shown::Sheet || !on.sheet->inside) return;
    app.finish();
    // The view must be stored before the message, which reads the scale from the viewport, and
    // before going back, which discards the canvas view.
    viewport_edit_sync_view(app);
    tell_zoomed_scale(app);
    go_back_to_sheet(app);
}

void enter_active_viewport(App& app) {
    const Drawing& on = app.drawing();
    const Layout* layout = on.current_layout();
    if (!layout) return app.say(Failure{"MSPACE works on a layout tab."});
    if (!on.on_paper()) return;
    const std::size_t count = layout->viewports.size();
    if (count == 0) return app.say(Failure{"This layout has no viewports. MVIEW adds one."});
    // The stored index may lie past the end, for example after viewports were deleted: index 3 of
    // 2 viewports becomes 1. The check for zero above keeps `count - 1` from wrapping around.
    viewport_edit_enter(app, std::min(layout->active_viewport, count - 1));
}

void leave_viewport(App& app) {
    if (!app.drawing().current_layout()) return app.say(Failure{"PSPACE works on a layout tab."});
    viewport_edit_exit(app);
}

bool enter_or_leave_viewport(App& app, P at) {
    const Drawing& on = app.drawing();
    if (const auto clip = edited_clip(on)) {
        // Only the box counts, here and in the search below. A double click inside the box but
        // outside a clipping polygon still belongs to the viewport.
        if (clip->box.contains(at)) return false;
        viewport_edit_exit(app);
        return true;
    }
    if (!on.on_paper()) return false;
    const std::vector<Viewport>& viewports = on.current_layout()->viewports;
    for (std::size_t i = viewports.size(); i-- > 0;) {  // the topmost viewport first
        if (!clip_of(viewports[i]).box.contains(at)) continue;
        viewport_edit_enter(app, i);
        return true;
    }
    return false;
}

// --- what the viewport shows ------------------------------------------------

std::optional<layout::ViewportView> changed_view(const Drawing& drawing) {
    const Viewport* viewport = drawing.edited_viewport();
    if (!viewport || viewport->locked) return {};
    const View &model = drawing.model.view, &paper = drawing.sheet->view;
    // The inverse of `through_viewport`: 1 pixel per model unit over 2 per paper unit gives a
    // viewport scale of 0.5 again. A change to one function needs the matching change in the
    // other.
    double scale = std::max(model.scale / paper.scale, 1e-12);
    const bool same_scale = std::abs(viewport->scale - scale) <= 1e-9 * scale;
    if (same_scale) scale = viewport->scale;  // avoids rounding errors if the user has only panned
    const P center = model.center - (paper.center - middle_on_paper(*viewport)) * (1 / scale);
    if (same_scale && geom::is_one_place(center, {viewport->cx, viewport->cy})) return {};
    return layout::ViewportView{center, scale, false};
}

void viewport_edit_sync_view(App& app) {
    Drawing& on = app.drawing();
    const auto view = on.in_viewport() ? changed_view(on) : std::nullopt;
    if (!view) return;
    write_edited_view(app, *view);
    // Marks the view as known, so that `follow_viewport` doesn't take this write for a change from
    // elsewhere. `chosen_scale` isn't touched here, because it is what the zoomed scale is
    // compared with on leaving.
    on.sheet->inside->view = *view;
}

void scale_edited_viewport(App& app, double scale) {
    // Stores any panning first, since the center is read from the viewport below and would
    // otherwise be an old one. A viewport must be being edited.
    viewport_edit_sync_view(app);
    Drawing& on = app.drawing();
    const P center = layout::view_of(*on.edited_viewport()).center;
    write_edited_view(app, {center, scale * on.model.doc.unit_factor()});
    follow_viewport(app);
}

namespace {

void look_through_again(Drawing& on, const Viewport& viewport) {
    const View before = on.model.view;
    on.model.view = through_viewport(viewport, on.sheet->view);
    // `through_viewport` copies the canvas of the sheet, which may be out of date while the model
    // is shown. The current canvas is put back here.
    on.model.view.take_canvas_of(before);
}

}  // namespace

void follow_viewport(App& app) {
    Drawing& on = app.drawing();
    if (!on.sheet->inside) return;
    const Viewport* viewport = on.edited_viewport();
    // `inside` is set but its viewport can't be found, so it was deleted.
    if (!viewport) return go_back_to_sheet(app);
    EditedViewport& inside = *on.sheet->inside;
    const layout::ViewportView view = layout::view_of(*viewport);
    // If the unit of the drawing has changed, the viewport has another annotation scale than
    // before, even if its view is the same. So the annotation scale is compared, too.
    const Document& doc = on.model.doc;
    if (inside.view == view && doc.viewport_anno_scale == look_through(*viewport, doc).anno_scale)
        return;
    // A scale that comes from a command or another change counts as chosen, so leaving the
    // viewport won't report it as zoomed.
    if (inside.view.scale != view.scale) inside.chosen_scale = view.scale;
    inside.view = view;
    look_through_again(on, *viewport);
    look_as(app, viewport);
}

void keep_edited_view(App& app) {
    Drawing& on = app.drawing();
    // Works against the direction of `viewport_edit_sync_view`: where the two differ, the viewport
    // wins and the canvas gives way.
    if (on.in_viewport() && changed_view(on)) look_through_again(on, *on.edited_viewport());
}

}  // namespace quv::sheets
