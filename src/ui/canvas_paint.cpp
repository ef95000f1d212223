#include <imgui.h>

#include <cmath>

#include "display/tess.h"
#include "ui/canvas.h"
#include "ui/toolkit.h"
#include "ui/widgets.h"

namespace quv::ui {
namespace {

constexpr std::size_t most_highlighted = 400'000;

/// Collects shapes in one colour, whatever their own looks.
class ShapeSink final : public DisplaySink {
  public:
    ShapeSink(LooseGeometry& into, ColorWord lines, ColorWord fills)
        : into_(into), line_color_(lines), fill_color_(fills) {}

    void line(P a, P b, ColorWord) override {
        into_.lines.push_back(vertex(a, line_color_));
        into_.lines.push_back(vertex(b, line_color_));
    }
    void triangle(P a, P b, P c, ColorWord) override {
        for (P corner : {a, b, c}) into_.triangles.push_back(vertex(corner, fill_color_));
    }
    void mask_triangle(P a, P b, P c) override { triangle(a, b, c, 0); }
    void shaded_triangle(const P (&corners)[3], const ColorWord (&)[3]) override {
        triangle(corners[0], corners[1], corners[2], 0);
    }
    void set_line_style(const LineStyle&) override {}

  private:
    PlainVertex vertex(P p, ColorWord color) const {
        const P from_origin = p - into_.origin;
        return {static_cast<float>(from_origin.x), static_cast<float>(from_origin.y), color, 0};
    }
    LooseGeometry& into_;
    ColorWord line_color_, fill_color_;
};

double shown_tolerance(const Frame& frame) {
    return 0.2 / (double{frame.window.size().pixels_per_point} * frame.app.drawing().view.scale);
}

/// The grid and the axes, in points from the middle of the canvas.
std::shared_ptr<const LooseGeometry> grid(const Drawing& drawing) {
    constexpr int most_lines = 400;
    constexpr ColorWord minor = theme::rgb(255, 255, 255, 9), major = theme::rgb(255, 255, 255, 18);
    constexpr ColorWord x_axis = theme::rgb(199, 60, 60, 110),
                        y_axis = theme::rgb(60, 181, 60, 110);

    const View& view = drawing.view;
    auto lines = std::make_shared<LooseGeometry>();
    const float right = view.canvas.width() / 2, top = view.canvas.height() / 2;
    const auto add = [&](float x1, float y1, float x2, float y2, ColorWord color) {
        lines->lines.push_back({x1, y1, color, 0});
        lines->lines.push_back({x2, y2, color, 0});
    };
    // Lines run through the middle of pixels, so that they stay thin.
    const auto at_x = [&](double x) {
        return std::floor(static_cast<float>((x - view.center.x) * view.scale) + right) - right +
               0.5f;
    };
    const auto at_y = [&](double y) {
        return std::floor(static_cast<float>((y - view.center.y) * view.scale) + top) - top + 0.5f;
    };

    double step = std::max(drawing.doc.settings.number("grid").value_or(10), 1e-9);
    while (step * view.scale < 12) step *= 5;
    while (step * view.scale > 120) step /= 5;
    const BBox seen = view.visible();
    const auto each = [&](double from, double to, const auto& draw) {
        double at = std::floor(from / step) * step;
        for (int i = 0; i < most_lines && at <= to; ++i, at += step) {
            draw(at, std::fmod(std::round(at / step), 5) == 0 ? major : minor);
        }
    };
    each(seen.min.x, seen.max.x,
         [&](double x, ColorWord c) { add(at_x(x), -top, at_x(x), top, c); });
    each(seen.min.y, seen.max.y,
         [&](double y, ColorWord c) { add(-right, at_y(y), right, at_y(y), c); });
    add(-right, at_y(0), right, at_y(0), x_axis);
    add(at_x(0), -top, at_x(0), top, y_axis);
    return lines;
}

/// The selected objects in the colour of the selection.
std::shared_ptr<const LooseGeometry> highlight(Frame& frame) {
    constexpr ColorWord lines = theme::rgb(70, 160, 255), fills = theme::rgb(70, 160, 255, 140);
    const Drawing& drawing = frame.app.drawing();
    CanvasState::Highlight& kept = frame.ui.canvas->highlight;
    if (drawing.selection.empty()) return {};
    if (kept.drawing == &drawing && kept.selection == drawing.selection.version() &&
        kept.generation == drawing.scene.generation()) {
        return kept.shapes;
    }
    auto shapes = std::make_shared<LooseGeometry>();
    shapes->origin = drawing.view.center;
    ShapeSink sink(*shapes, lines, fills);
    const auto styles =
        StyleContext::from_document(drawing.doc, &drawing.scene.cache(), frame.app.toggles);
    const std::span<const EntityIndex> selected = drawing.selection.indices();
    for (EntityIndex index : selected.first(std::min(selected.size(), most_highlighted))) {
        const Entity* entity = drawing.doc.entity(index);
        if (entity) tess::tessellate(*entity, styles, shown_tolerance(frame), sink, lines);
    }
    kept = {&drawing, drawing.selection.version(), drawing.scene.generation(), shapes};
    return shapes;
}

ImVec2 on_screen(const View& view, P p) {
    const ScreenPoint at = view.world_to_screen(p);
    return {at.x, at.y};
}

/// The rubber band, and the shapes that the command would draw if the pointer's
/// place were chosen.
void paint_preview(Frame& frame, ImDrawList& draw, P cursor) {
    constexpr ImU32 color = theme::rgb(228, 232, 238, 210);
    App& app = frame.app;
    const View& view = app.drawing().view;
    const Prompt& prompt = app.active->command.prompt();
    if (prompt.base) {
        cursor = app.on_drafting_axes(cursor, *prompt.base);
        draw.AddLine(on_screen(view, *prompt.base), on_screen(view, cursor), color, 1.2f);
    }
    LooseGeometry shapes{.origin = view.center};
    ShapeSink sink(shapes, color, color);
    const auto styles =
        StyleContext::from_document(app.drawing().doc, &app.drawing().scene.cache(), app.toggles);
    for (Geom& geom : app.active->command.preview(cursor)) {
        Entity entity;
        entity.geom = std::move(geom);
        tess::tessellate(entity, styles, shown_tolerance(frame), sink, color);
    }
    const auto corner = [&](const PlainVertex& v) {
        return on_screen(view, shapes.origin + P{double{v.x}, double{v.y}});
    };
    for (std::size_t i = 0; i + 1 < shapes.lines.size(); i += 2) {
        draw.AddLine(corner(shapes.lines[i]), corner(shapes.lines[i + 1]), color, 1.2f);
    }
    for (std::size_t i = 0; i + 2 < shapes.triangles.size(); i += 3) {
        draw.AddTriangleFilled(corner(shapes.triangles[i]), corner(shapes.triangles[i + 1]),
                               corner(shapes.triangles[i + 2]), theme::rgb(228, 232, 238, 70));
    }
}

/// Long thin lines and, where the next click picks objects, a small box.
void paint_crosshair(const Frame& frame, ImDrawList& draw, ScreenPoint at) {
    constexpr float arm = 46, box = 5;
    constexpr ImU32 color = theme::rgb(228, 232, 238, 200);
    const App& app = frame.app;
    const bool picks = !app.active || app.active->command.prompt().kind == InputKind::Selection ||
                       app.active->command.prompt().kind == InputKind::Object;
    const float x = std::floor(at.x), y = std::floor(at.y), gap = picks ? box : 0;
    const bool lines = !picks || !app.active;
    if (lines) {
        draw.AddLine({x - arm, y}, {x - gap, y}, color);
        draw.AddLine({x + gap, y}, {x + arm, y}, color);
        draw.AddLine({x, y - arm}, {x, y - gap}, color);
        draw.AddLine({x, y + gap}, {x, y + arm}, color);
    }
    if (picks) draw.AddRect({x - box, y - box}, {x + box, y + box}, color);
}

}  // namespace

void paint_drawing(Frame& frame) {
    Drawing& drawing = frame.app.drawing();
    const View& view = drawing.view;
    CanvasState& state = *frame.ui.canvas;
    const BBox seen = view.visible();
    if (drawing.scene.tessellate_pending(drawing.doc, seen.grown(seen.width() / 4),
                                         shown_tolerance(frame), 64, frame.app.toggles)) {
        repaint_in(0);
    }
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    if (!frame.toolkit.has_gpu()) return;
    if (!state.renderer) state.renderer = std::make_unique<CanvasRenderer>();

    CanvasPicture picture{.canvas = view.canvas,
                          .pixels_per_point = frame.window.size().pixels_per_point,
                          .background = theme::canvas,
                          .lineweights = frame.app.aids.lineweights,
                          .toggles = frame.app.toggles};
    if (frame.app.aids.grid) picture.ground = grid(drawing);
    const double linetype_scale = drawing.doc.settings.number("ltScale").value_or(1);
    picture.views.push_back({.scene = &drawing.scene,
                             .document = &drawing.doc,
                             .center = view.center,
                             .scale = view.scale,
                             .linetype_scale = static_cast<float>(std::max(linetype_scale, 1e-6)),
                             .generation = drawing.scene.generation()});
    picture.highlight = highlight(frame);
    const auto texture = reinterpret_cast<ImTextureID>(state.renderer->draw(picture));
    draw.AddImage(texture, {view.canvas.left, view.canvas.top},
                  {view.canvas.right, view.canvas.bottom}, {0, 1}, {1, 0});
}

void paint_overlays(Frame& frame) {
    const App& app = frame.app;
    if (!app.pointer) return;
    const View& view = app.drawing().view;
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    draw.PushClipRect({view.canvas.left, view.canvas.top}, {view.canvas.right, view.canvas.bottom},
                      true);
    if (app.active) paint_preview(frame, draw, view.screen_to_world(*app.pointer));
    if (frame.ui.panning(app)) {
        ImGui::SetMouseCursor(ImGuiMouseCursor_Hand);
    } else {
        ImGui::SetMouseCursor(ImGuiMouseCursor_None);
        paint_crosshair(frame, draw, *app.pointer);
    }
    draw.PopClipRect();
}

}  // namespace quv::ui
