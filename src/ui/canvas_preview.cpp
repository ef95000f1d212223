/*
 * Shows what a running command is about to do at the pointer, and draws the crosshair.
 * paint_preview empties the canvas overlay, sends thin preview shapes through ScreenSink into the
 * ImGui draw list, and gathers labels and moving objects in the overlay. The overlay is drawn by a
 * callback that ImGui runs when it renders the list, after paint_preview has returned. What the
 * callback reads therefore has to live in CanvasState and not on the stack.
 */
#include <imgui.h>

#include <cmath>

#include "display/tess.h"
#include "ui/canvas.h"
#include "ui/toolkit.h"

// What follows the pointer over the canvas.
namespace quv::ui {
namespace {

constexpr ImU32 pen = theme::rgb(228, 232, 238, 210), wash = theme::rgb(228, 232, 238, 70);

/// Draws shapes straight onto the screen, all in one colour.
class ScreenSink final : public DisplaySink {
  public:
    // The sink keeps references to the view and the draw list, so it must not outlive them;
    // paint_preview uses one within a single call.
    ScreenSink(const View& view, ImDrawList& draw) : view_(view), draw_(draw) {}

    void line(P a, P b, ColorWord) override { draw_.AddLine(at(a), at(b), pen, 1.2f); }
    void triangle(P a, P b, P c, ColorWord) override {
        draw_.AddTriangleFilled(at(a), at(b), at(c), wash);
    }
    void mask_triangle(P a, P b, P c) override { triangle(a, b, c, 0); }
    void shaded_triangle(const P (&p)[3], const ColorWord (&)[3]) override {
        // The three corner colours are dropped and the triangle becomes a flat wash, which lets
        // the drawing below show through.
        triangle(p[0], p[1], p[2], 0);
    }
    void set_line_style(const LineStyle&) override {}

  private:
    ImVec2 at(P p) const {
        const ScreenPoint on_screen = view_.world_to_screen(p);
        return {on_screen.x, on_screen.y};
    }
    const View& view_;
    ImDrawList& draw_;
};

/// The objects that the command is about to move, at their new place.
void take_moving_objects(const Frame& frame, P cursor) {
    const Drawing& drawing = frame.app.drawing();
    const Command& command = frame.app.active->command;
    const std::vector<EntityIndex>& objects = command.prompt().moving;
    const auto place = command.live_transform(cursor);
    // Without objects or a transform for this cursor, overlay.moving stays empty, as paint_preview
    // reset it.
    if (objects.empty() || !place) return;
    CanvasState::Moving& kept = frame.ui.canvas->moving;
    // The shapes are tessellated again only when the list's address or the scene's generation
    // differs. A mere move of the pointer keeps the same shared geometry and changes just the
    // transform, so the renderer need not upload it again.
    if (kept.objects != objects.data() || kept.generation != drawing.scene.generation()) {
        // The vertices are taken relative to the view's centre, which keeps them small enough for
        // floats far from zero.
        const P origin = drawing.view.center;
        kept = {objects.data(), drawing.scene.generation(),
                std::make_shared<LooseGeometry>(LooseGeometry{
                    origin, drawing.scene.tessellate_highlight(drawing.doc, objects,
                                                               shown_tolerance(frame), origin)})};
    }
    frame.ui.canvas->overlay.moving = kept.shapes;
    frame.ui.canvas->overlay.place = *place;
}

// ImGui hands back the pointer given to AddCallback. The renderer exists here because
// paint_preview queues the callback only after testing for it.
void draw_overlay(const ImDrawList*, const ImDrawCmd* command) {
    const auto& canvas = *static_cast<const CanvasState*>(command->UserCallbackData);
    canvas.renderer->draw_overlay(canvas.overlay, canvas.window_height);
}

}  // namespace

void paint_preview(Frame& frame) {
    const App& app = frame.app;
    CanvasState& canvas = *frame.ui.canvas;
    // This reset comes before the early return, so that a finished command leaves no shapes or
    // labels behind.
    canvas.overlay = {};
    if (!app.active || !app.pointer) return;
    const Drawing& drawing = app.drawing();
    const View& view = drawing.view;
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    ScreenSink sink(view, draw);

    P cursor = view.screen_to_world(*app.pointer);
    if (const auto& base = app.active->command.prompt().base) {
        // From here on the adjusted cursor is used, so the rubber line, the preview and the moving
        // objects agree on one point.
        cursor = app.on_drafting_axes(cursor, *base);
        sink.line(*base, cursor, 0);
    }
    const auto styles =
        StyleContext::from_document(drawing.doc, &drawing.scene.cache(), app.toggles);
    for (Geom& geom : app.active->command.preview(cursor)) {
        Entity entity;
        entity.geom = std::move(geom);
        tess::tessellate(entity, styles, shown_tolerance(frame), sink, pen);
        // Labels are collected for the GPU text renderer, which draws them in the callback.
        tess::collect_labels(entity, styles, pen, canvas.overlay.labels);
    }
    take_moving_objects(frame, cursor);
    if (!canvas.renderer || (!canvas.overlay.moving && canvas.overlay.labels.empty())) return;
    const platform::Window::Size size = frame.window.size();
    // OpenGL counts window rows in pixels from the bottom, so the callback needs the height in
    // pixels: 800 points at 1.5 pixels each give 1200.
    canvas.window_height = static_cast<int>(std::lround(size.height * size.pixels_per_point));
    draw.AddCallback(draw_overlay, &canvas);
    // The callback changes the program, viewport and scissor; ImGui must set its own state again
    // before its next draw command.
    draw.AddCallback(ImDrawCallback_ResetRenderState, nullptr);
}

/// Thin lines and, where the next click picks objects, a small box.
void paint_crosshair(Frame& frame) {
    constexpr float arm = 46, box = 5;
    const App& app = frame.app;
    if (!app.pointer) return;
    if (frame.ui.panning(app)) return ImGui::SetMouseCursor(ImGuiMouseCursor_Hand);
    ImGui::SetMouseCursor(ImGuiMouseCursor_None);

    // With no command the kind counts as Point while picks is true, so both the cross and the box
    // appear. A command asking for objects gets the box alone.
    const InputKind kind = app.active ? app.active->command.prompt().kind : InputKind::Point;
    const bool asks_for_objects = kind == InputKind::Selection || kind == InputKind::Object;
    const bool picks = !app.active || asks_for_objects;
    // Whole coordinates keep the thin lines from blurring. With the pointer at x 100.7 and a box
    // shown, x is 100 and the horizontal arms run from 54 to 95 and from 105 to 146.
    const float x = std::floor(app.pointer->x), y = std::floor(app.pointer->y),
                gap = picks ? box : 0;
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    const auto cross = [&](ImU32 color, float width) {
        if (!asks_for_objects) {
            draw.AddLine({x - arm, y}, {x - gap, y}, color, width);
            draw.AddLine({x + gap, y}, {x + arm, y}, color, width);
            draw.AddLine({x, y - arm}, {x, y - gap}, color, width);
            draw.AddLine({x, y + gap}, {x, y + arm}, color, width);
        }
        if (picks) draw.AddRect({x - box, y - box}, {x + box, y + box}, color, 0, 0, width);
    };
    cross(theme::rgb(20, 24, 30, 140), 3);  // to be seen over a crowd of light lines
    cross(pen, 1);
}

}  // namespace quv::ui
