#include <imgui.h>

#include <cmath>

#include "app/interface/drafting_aids.h"
#include "app/view/tiles.h"
#include "ui/canvas/canvas.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

/// Adds the grid and the axes of one view, in points from the middle of the canvas.
void add_grid_lines(Highlight& lines, const View& view, P middle, double step) {
    constexpr int most_lines = 400;
    constexpr ColorWord minor = theme::rgb(255, 255, 255, 9), major = theme::rgb(255, 255, 255, 18);
    constexpr ColorWord x_axis = theme::rgb(199, 60, 60, 110),
                        y_axis = theme::rgb(60, 181, 60, 110);
    while (step * view.scale < 12) step *= 5;
    while (step * view.scale > 120) step /= 5;

    const double right = view.canvas.width() / 2, top = view.canvas.height() / 2;
    const auto add = [&](P a, P b, ColorWord color) {
        for (const P p : {a + middle, b + middle}) {
            lines.lines.push_back({static_cast<float>(p.x), static_cast<float>(p.y), color, 0});
        }
    };
    const auto upright = [&](double x, ColorWord color) {
        const double at = (x - view.center.x) * view.scale;
        if (std::abs(at) <= right) add({at, -top}, {at, top}, color);
    };
    const auto level = [&](double y, ColorWord color) {
        const double at = (y - view.center.y) * view.scale;
        if (std::abs(at) <= top) add({-right, at}, {right, at}, color);
    };
    const BBox seen = view.visible();
    const auto each = [&](double from, double to, const auto& draw) {
        double at = std::floor(from / step) * step;
        for (int i = 0; i < most_lines && at <= to; ++i, at += step) {
            draw(at, std::fmod(std::round(at / step), 5) == 0 ? major : minor);
        }
    };
    each(seen.min.x, seen.max.x, upright);
    each(seen.min.y, seen.max.y, level);
    level(0, x_axis);
    upright(0, y_axis);
}

/// How far the middle of a tile is from that of the whole canvas, y upwards.
ScreenPoint middle_of(const View& view, const ScreenRect& canvas) {
    const ScreenPoint tile = view.canvas.center(), whole = canvas.center();
    return {tile.x - whole.x, whole.y - tile.y};
}

std::shared_ptr<const LooseGeometry> grid(const Document& doc, const std::vector<View>& views,
                                          const ScreenRect& canvas,
                                          CachedShapes<CanvasState::Ground>& kept) {
    const double step = doc.setting_f64("grid");
    return kept.get({views, step}, [&] {
        LooseGeometry lines;
        for (const View& view : views) {
            const ScreenPoint middle = middle_of(view, canvas);
            add_grid_lines(lines.shapes, view, {middle.x, middle.y}, step);
        }
        return std::make_shared<LooseGeometry>(std::move(lines));
    });
}

/// A part of the drawing around what is seen that stays the same for small moves.
BBox around(const BBox& seen, double tolerance) {
    const double step = 8192 * tolerance;  // somewhat more than a thousand pixels
    const auto down = [step](double at) { return std::floor(at / step) * step; };
    return {{down(seen.min.x), down(seen.min.y)},
            {down(seen.max.x) + step, down(seen.max.y) + step}};
}

/// The selected objects and those that a command holds, in and around these views, as fine as they
/// are looked at.
std::shared_ptr<const LooseGeometry> selection_glow(const Frame& frame, std::span<const View> views,
                                                    CachedShapes<CanvasState::Glow>& kept) {
    const Space& space = frame.app.space();
    const Selection& selection = space.selection;
    const SharedList<EntityIndex> held =
        frame.app.active ? frame.app.active->held : SharedList<EntityIndex>();
    if (selection.empty() && held.empty()) return {};
    BBox seen;
    for (const View& view : views) seen.add(view.visible());
    const double tolerance = kept_tolerance(frame);
    const BBox area = around(seen, tolerance);
    return kept.get({space.moment(), held, tolerance, area}, [&] {
        std::vector<EntityIndex> objects;
        const auto take = [&](const auto& indices) {
            for (const EntityIndex index : indices) {
                if (space.scene.bounds(index).meets(area)) objects.push_back(index);
            }
        };
        take(selection.indices());
        take(held);
        return glow_of(space, objects, tolerance, area);
    });
}

/// Whether the view has moved just now and may move on.
bool in_motion(const View& view, CanvasState::Motion& last) {
    constexpr platform::Seconds rest{0.1};
    if (last.center != view.center || last.scale != view.scale) {
        last = {view.center, view.scale, platform::now()};
    }
    return platform::now() - last.at < rest;
}

}  // namespace

namespace {

double shown_tolerance(const Frame& frame, const View& view) {
    return 0.2 / (double{frame.window.size().pixels_per_point} * view.scale);
}

}  // namespace

/// On a canvas with several tiles it keeps to its own.
CanvasView look(const Space& space, const View& view, const ScreenRect& canvas) {
    CanvasView look{.scene = &space.scene,
                    .document = &space.doc,
                    .center = view.center,
                    .scale = view.scale,
                    .linetype_scale = static_cast<float>(space.doc.setting_f64("ltScale")),
                    .generation = space.scene.generation()};
    if (view.canvas == canvas) return look;
    look.middle = middle_of(view, canvas);
    look.clip = ScreenRect{view.canvas.left - canvas.left, view.canvas.top - canvas.top,
                           view.canvas.right - canvas.left, view.canvas.bottom - canvas.top};
    return look;
}

namespace {

void say_that_nothing_shows(const ScreenRect& canvas) {
    constexpr std::string_view why = "No GPU available: drawing is disabled.";
    const Size extent = text_extent(why);
    const ScreenPoint middle = canvas.center();
    Pen().text({middle.x - extent.width / 2, middle.y - extent.height / 2}, why, theme::muted);
}

}  // namespace

double shown_tolerance(const Frame& frame) {
    return shown_tolerance(frame, frame.app.space().view);
}

double kept_tolerance(const Frame& frame) {
    return std::exp2(std::floor(std::log2(shown_tolerance(frame))));
}

std::shared_ptr<const LooseGeometry> glow_of(const Space& space,
                                             std::span<const EntityIndex> objects, double tolerance,
                                             const std::optional<BBox>& window) {
    const P origin = space.view.center;
    return std::make_shared<LooseGeometry>(LooseGeometry{
        origin, space.scene.tessellate_highlight(space.doc, objects, tolerance, origin, window)});
}

namespace {

/// A scene follows the views as far as the frame has time for it; whether it has.
bool refine(const Frame& frame, Space& space, std::span<const View> views) {
    constexpr platform::Seconds budget{0.012};
    std::vector<Scene::Look> looks;
    for (const View& view : views) looks.push_back({view.visible(), shown_tolerance(frame, view)});
    return !space.scene.tessellate_pending(space.doc, looks, budget, frame.app.toggles);
}

/// What lies where it will lie, among the objects of the drawing.
Space* resting_new_objects(const Frame& frame) {
    Space* coming = frame.ui.canvas->coming.of(frame.app);
    return coming && !frame.app.active->command.prompt().live_transform ? coming : nullptr;
}

}  // namespace

void paint_drawing(Frame& frame) {
    Space& space = frame.app.space();
    const ScreenRect& canvas = frame.ui.canvas_place;
    const std::vector<View> views = tile_views(space, tiles_of(frame.app.drawing(), canvas));
    Space* coming = resting_new_objects(frame);
    const bool refined = refine(frame, space, views) && (!coming || refine(frame, *coming, views));
    if (!refined) repaint_in(0);
    if (auto notice = space.scene.take_notice()) frame.app.say(std::move(*notice));
    if (!frame.toolkit.has_gpu()) return say_that_nothing_shows(canvas);
    CanvasState& state = *frame.ui.canvas;
    if (!state.renderer) state.renderer = std::make_unique<CanvasRenderer>();

    CanvasPicture picture{.canvas = canvas,
                          .pixels_per_point = frame.window.size().pixels_per_point,
                          .background = theme::canvas,
                          .lineweights = frame.app.aids->lineweights,
                          .toggles = frame.app.toggles,
                          .refined = refined};
    if (frame.app.aids->grid) picture.ground = grid(space.doc, views, canvas, state.ground);
    for (const View& view : views) {
        picture.views.push_back(look(space, view, canvas));
        if (coming) picture.coming.push_back(look(*coming, view, canvas));
    }
    picture.highlight = selection_glow(frame, views, state.glow);
    const CanvasRenderer::Image image =
        state.renderer->draw(picture, in_motion(space.view, state.motion));
    if (image.again_in) repaint_in(*image.again_in);
    ImGui::GetWindowDrawList()->AddImage(reinterpret_cast<ImTextureID>(image.texture),
                                         {image.place.left, image.place.top},
                                         {image.place.right, image.place.bottom}, {0, 1}, {1, 0});
}

}  // namespace quv::ui
