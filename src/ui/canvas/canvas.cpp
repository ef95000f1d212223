/*
 * Runs one frame of the canvas, from input to overlays. `canvas` first lets the user choose a
 * tile, then reads the mouse into a `CanvasPointer`, which zooming, panning and clicks use in
 * turn. The position also goes into the app's cursor, which the overlays consult later. Painting
 * comes after the input, so it shows the view and the command as this frame's clicks have left
 * them.
 */
#include "ui/canvas/canvas.h"

#include <imgui.h>

#include <cmath>

#include "app/pointer/pointer.h"
#include "app/sheets/sheets.h"
#include "app/view/tiles.h"
#include "ui/command_line/command_line.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {

// Lays an invisible button over the active view, so that ImGui decides whether the mouse belongs
// to the canvas or to something above it. The result has no position if the pointer is elsewhere.
// A drag that began here keeps its position even beyond the edge, but presses count only while the
// button is hovered.
CanvasPointer canvas_pointer(Frame& frame) {
    const ScreenRect& place = frame.app.space().view.canvas;
    ImGui::SetCursorScreenPos({place.left, place.top});
    // ImGui doesn't accept a button without width or height, so a collapsed canvas still gets one
    // pixel.
    ImGui::InvisibleButton("canvas",
                           {std::max(place.width(), 1.0f), std::max(place.height(), 1.0f)},
                           ImGuiButtonFlags_MouseButtonLeft | ImGuiButtonFlags_MouseButtonRight |
                               ImGuiButtonFlags_MouseButtonMiddle);
    CanvasPointer pointer;
    if (!ImGui::IsItemHovered() && !ImGui::IsItemActive()) return pointer;
    if (!place.contains(frame.toolkit.pointer()) && !ImGui::IsItemActive()) return pointer;
    pointer.at = frame.toolkit.pointer();
    if (ImGui::IsItemHovered()) {
        // A click that closes a menu doesn't also pick a point.
        if (!click_closes_menu())
            pointer.presses = ImGui::GetMouseClickedCount(ImGuiMouseButton_Left);
        pointer.right_pressed = ImGui::IsMouseClicked(ImGuiMouseButton_Right);
    }
    return pointer;
}

void choose_tile(Frame& frame) {
    const ScreenRect& canvas = frame.ui.canvas_place;
    const Tiles tiles = place_view(frame.app.drawing(), canvas);
    Space& space = frame.app.space();
    // The height of the canvas from the top of the command line down: if the canvas ends at 900
    // and the command line starts at 860, this is 40. A command line that starts below the canvas
    // gives 0.
    space.view.covered = std::max(canvas.bottom - command_line_place(frame).top, 0.0f);
    give_tiles_own_cameras(space, tiles);
    frame.ui.over_tile = false;
    for (std::size_t i = 0; i < tiles.rectangles.size(); ++i) {
        if (i == tiles.active) continue;
        const ScreenRect& place = tiles.rectangles[i];
        ImGui::SetCursorScreenPos({place.left, place.top});
        ImGui::PushID(static_cast<int>(i));
        ImGui::InvisibleButton("tile", {place.width(), place.height()});
        ImGui::PopID();
        frame.ui.over_tile |= ImGui::IsItemHovered();
        if (!ImGui::IsItemActivated() || click_closes_menu()) continue;
        // `tiles` still names the old tile as active after this call, so the loop ends here and
        // another frame is requested.
        activate_tile(space, tiles, i);
        return repaint_in(0);
    }
}

void zoom_and_pan(Frame& frame, const CanvasPointer& pointer) {
    if (!pointer.at) return;
    App& app = frame.app;
    View& view = app.space().view;
    const ImGuiIO& io = ImGui::GetIO();
    constexpr float points_per_wheel_step = 50;
    if (io.MouseWheel != 0) {
        // One wheel step gives exp(0.125), about 1.13, and a step back about 0.88. Their product
        // is 1, so equal steps in and out cancel.
        view.zoom_at(*pointer.at, std::exp(0.0025 * double{io.MouseWheel * points_per_wheel_step}));
    }
    const bool drags = ImGui::IsMouseDown(ImGuiMouseButton_Middle) ||
                       (frame.ui.panning(app) && ImGui::IsMouseDown(ImGuiMouseButton_Left));
    if (drags && (io.MouseDelta.x != 0 || io.MouseDelta.y != 0)) {
        view.pan(io.MouseDelta.x, io.MouseDelta.y);
        if (frame.ui.space == InterfaceMemory::Space::Held)
            frame.ui.space = InterfaceMemory::Space::Panned;
    }
    if (ImGui::IsMouseDoubleClicked(ImGuiMouseButton_Middle)) {
        sheets::zoom_extents(app);
    }
}

namespace {

/// Draws the overlays that belong to objects, such as grips and the preview. Inside a viewport they
/// end at its frame, as the objects do.
void paint_over_objects(Frame& frame, const Overlay& overlay) {
    const App& app = frame.app;
    CanvasState& state = *frame.ui.canvas;
    const ScreenRect& place = state.place;
    overlay.draw.PushClipRect({place.left, place.top}, {place.right, place.bottom}, true);
    paint_group_boxes(overlay, state.group_boxes);
    paint_hovered_object(overlay, state.hovered, shown_tolerance(frame));
    paint_preview(frame, overlay);
    // A running command hides the grips, except while one of them is held.
    if (!app.active || pointer::holds_grip(app)) {
        paint_grips(overlay, frame.app.cursor->grips.of(app.space()));
    }
    overlay.draw.PopClipRect();
}

/// Draws everything that lies over the drawing in the active tile.
void paint_overlays(Frame& frame, const Overlay& overlay) {
    const App& app = frame.app;
    paint_viewport_frames(overlay);
    paint_axis_icon(overlay, command_line_place(frame));
    paint_over_objects(frame, overlay);
    paint_dragged_window(frame, overlay);
    if (!app.cursor->pointer) return;
    if (frame.ui.panning(app)) return ImGui::SetMouseCursor(ImGuiMouseCursor_Hand);
    // The crosshair drawn below takes the place of the system's pointer.
    ImGui::SetMouseCursor(ImGuiMouseCursor_None);
    paint_tracking(overlay);
    paint_crosshair(overlay);
    paint_snap_marker(overlay);
    paint_dynamic_input(overlay);
    paint_measurement(overlay);
}

void follow_pointer(Frame& frame) {
    if (const auto wait = pointer::follow(frame.app)) repaint_in(*wait);
}

}  // namespace

void canvas(Frame& frame) {
    frame.ui.canvas_place = frame.free;
    {
        const Panel panel("canvas", frame.free,
                          {.fill = canvas_color(frame.app.drawing()), .margins = {0, 0}});
        choose_tile(frame);
        const CanvasPointer pointer = canvas_pointer(frame);
        frame.app.cursor->pointer = pointer.at;
        zoom_and_pan(frame, pointer);
        // Zooming or panning moves the drawing under a resting pointer, so this has to come after
        // them.
        follow_pointer(frame);
        click_on_canvas(frame, pointer);
        right_click_on_canvas(frame, pointer);
        follow_pointer(frame);  // a click may have changed what the command asks for
        paint_drawing(frame);
        const Overlay overlay(frame);
        // Painted before the clipping starts, since the other tiles lie outside the active one.
        paint_tile_frames(overlay, frame.ui.canvas_place);
        const ScreenRect& tile = overlay.view.canvas;
        overlay.draw.PushClipRect({tile.left, tile.top}, {tile.right, tile.bottom}, true);
        paint_overlays(frame, overlay);
        overlay.draw.PopClipRect();
    }
    selection_cycling_list(frame);
}

}  // namespace quv::ui
