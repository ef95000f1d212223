/*
 * Paints the current drawing on the canvas. `paint_drawing` first lets the scene tessellate what
 * is in view. It then gathers the grid, the view and the glow of the selection in a
 * `CanvasPicture`, which the renderer turns into a texture for ImGui. The grid and the glow are
 * kept in `CanvasState` and made again only if the values stored with them no longer match.
 * Further repaints are requested while shapes are pending or when the renderer asks for one.
 */
#include <imgui.h>

#include <cmath>

#include "ui/canvas.h"
#include "ui/toolkit.h"
#include "ui/widgets.h"

namespace quv::ui {
namespace {

/// The grid and the axes, in points from the middle of the canvas.
Highlight grid_lines(const View& view, double step) {
    constexpr int most_lines = 400;
    constexpr ColorWord minor = theme::rgb(255, 255, 255, 9), major = theme::rgb(255, 255, 255, 18);
    constexpr ColorWord x_axis = theme::rgb(199, 60, 60, 110),
                        y_axis = theme::rgb(60, 181, 60, 110);
    while (step * view.scale < 12) step *= 5;
    while (step * view.scale > 120) step /= 5;

    Highlight lines;
    const float right = view.canvas.width() / 2, top = view.canvas.height() / 2;
    const auto upright = [&](double x, ColorWord color) {
        // The centre is subtracted in double precision. Only the small difference becomes a float,
        // so lines stay exact far from the origin.
        const auto at = static_cast<float>((x - view.center.x) * view.scale);
        lines.lines.push_back({at, -top, color, 0});
        lines.lines.push_back({at, top, color, 0});
    };
    const auto level = [&](double y, ColorWord color) {
        const auto at = static_cast<float>((y - view.center.y) * view.scale);
        lines.lines.push_back({-right, at, color, 0});
        lines.lines.push_back({right, at, color, 0});
    };
    const BBox seen = view.visible();
    const auto each = [&](double from, double to, const auto& draw) {
        // Starts at a multiple of `step` at or before the edge, so the lines stay at their places
        // in the drawing when the view moves.
        double at = std::floor(from / step) * step;
        // The limit also ends the loop where `step` is too small to change `at`.
        for (int i = 0; i < most_lines && at <= to; ++i, at += step) {
            // Every fifth line counted from the origin is a major one. With a step of 10, the line
            // at 50 has the number 5 and is major, and the one at -30 is minor. Rounding removes
            // the small errors of repeated adding.
            draw(at, std::fmod(std::round(at / step), 5) == 0 ? major : minor);
        }
    };
    each(seen.min.x, seen.max.x, upright);
    each(seen.min.y, seen.max.y, level);
    // The axes come last, so they lie over the grid lines at the same place.
    level(0, x_axis);
    upright(0, y_axis);
    return lines;
}

std::shared_ptr<const LooseGeometry> grid(const Drawing& drawing, CanvasState::Ground& kept) {
    const View& view = drawing.view;
    const double step = std::max(drawing.doc.settings.number("grid").value_or(10), 1e-9);
    // The lines are stored in points from the middle of the canvas, so moving, zooming or resizing
    // the view makes them out of date.
    const bool same = kept.center == view.center && kept.scale == view.scale && kept.step == step &&
                      kept.canvas == view.canvas;
    if (!same) {
        kept = {view.center, view.scale, step, view.canvas,
                std::make_shared<LooseGeometry>(LooseGeometry{{}, grid_lines(view, step)})};
    }
    return kept.shapes;
}

std::shared_ptr<const LooseGeometry> selection_glow(const Frame& frame, CanvasState::Glow& kept) {
    const Drawing& drawing = frame.app.drawing();
    if (drawing.selection.empty()) return {};
    // The centre of the view isn't compared, because the shapes are stored with the `origin` to
    // which they are relative.
    const bool same = kept.drawing == &drawing && kept.selection == drawing.selection.version() &&
                      kept.generation == drawing.scene.generation();
    if (!same) {
        const P origin = drawing.view.center;
        kept = {
            &drawing, drawing.selection.version(), drawing.scene.generation(),
            std::make_shared<LooseGeometry>(LooseGeometry{
                origin, drawing.scene.tessellate_highlight(drawing.doc, drawing.selection.indices(),
                                                           shown_tolerance(frame), origin)})};
    }
    return kept.shapes;
}

/// Whether the view has moved just now and may move on.
bool in_motion(const View& view, CanvasState::Motion& last) {
    constexpr platform::Seconds rest{0.1};
    // Each change restarts the time, so the result stays true until the view has been still for
    // 0.1 seconds. A new canvas size alone doesn't count as motion.
    if (last.center != view.center || last.scale != view.scale) {
        last = {view.center, view.scale, platform::now()};
    }
    return platform::now() - last.at < rest;
}

}  // namespace

double shown_tolerance(const Frame& frame) {
    // A fifth of a device pixel in units of the drawing. With 2 pixels per point and a scale of 5,
    // this is 0.2 / 10 = 0.02.
    return 0.2 / (double{frame.window.size().pixels_per_point} * frame.app.drawing().view.scale);
}

void paint_drawing(Frame& frame) {
    Drawing& drawing = frame.app.drawing();
    const View& view = drawing.view;
    const BBox seen = view.visible();
    // The area is larger than the view by a quarter of its width, so that shapes just outside are
    // ready when the view moves a little.
    if (drawing.scene.tessellate_pending(drawing.doc, seen.grown(seen.width() / 4),
                                         shown_tolerance(frame), 64, frame.app.toggles)) {
        repaint_in(0);
    }
    if (auto notice = drawing.scene.take_notice()) frame.app.say(std::move(*notice));
    // Without a GPU, tessellation and notices still take place, but nothing is painted.
    if (!frame.toolkit.has_gpu()) return;
    CanvasState& state = *frame.ui.canvas;
    if (!state.renderer) state.renderer = std::make_unique<CanvasRenderer>();

    CanvasPicture picture{.canvas = view.canvas,
                          .pixels_per_point = frame.window.size().pixels_per_point,
                          .background = theme::canvas,
                          .lineweights = frame.app.aids.lineweights,
                          .toggles = frame.app.toggles};
    if (frame.app.aids.grid) picture.ground = grid(drawing, state.ground);
    const double linetype_scale = drawing.doc.settings.number("ltScale").value_or(1);
    picture.views.push_back({.scene = &drawing.scene,
                             .document = &drawing.doc,
                             .center = view.center,
                             .scale = view.scale,
                             .linetype_scale = static_cast<float>(std::max(linetype_scale, 1e-6)),
                             .generation = drawing.scene.generation()});
    picture.highlight = selection_glow(frame, state.glow);
    const CanvasRenderer::Image image =
        state.renderer->draw(picture, in_motion(view, state.motion));
    if (image.again_in) repaint_in(*image.again_in);
    // The vertical texture coordinates are swapped, because OpenGL textures begin with the lowest
    // row, while ImGui counts y downwards.
    ImGui::GetWindowDrawList()->AddImage(reinterpret_cast<ImTextureID>(image.texture),
                                         {image.place.left, image.place.top},
                                         {image.place.right, image.place.bottom}, {0, 1}, {1, 0});
}

}  // namespace quv::ui
