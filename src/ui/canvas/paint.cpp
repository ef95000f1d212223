#include <imgui.h>

#include <cmath>

#include "app/pointer/drafting_aids.h"
#include "app/sheets/viewport_clip.h"
#include "app/view/tiles.h"
#include "display/hatch/hatch.h"
#include "model/settings.h"
#include "ui/canvas/canvas.h"
#include "ui/canvas/sheet.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"

// Shows the drawing on the canvas. In each frame, `paint_drawing` finds which parts of which scenes
// are in view, and has them tessellated as finely as the current zoom needs. Then it describes all
// of the canvas in one `CanvasPicture`, which the renderer draws if it has changed.
namespace quv::ui {
namespace {

/// Adds the lines of the grid and the axes for one of the views that the canvas shows side by side.
/// `middle` is the vector from the centre of the canvas to the centre of this view, in screen
/// points with y upwards.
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

/// Returns the centre of a tile, in screen points from the centre of the canvas with y upwards.
ScreenPoint middle_of(const View& view, const ScreenRect& canvas) {
    const ScreenPoint tile = view.canvas.center(), whole = canvas.center();
    return {tile.x - whole.x, whole.y - tile.y};
}

std::shared_ptr<const LooseGeometry> grid(const Document& doc, const std::vector<View>& views,
                                          const ScreenRect& canvas,
                                          CachedShapes<CanvasState::GridKey>& kept) {
    const double step = setting::number(doc.settings, "grid");
    return kept.get({views, step}, [&] {
        LooseGeometry lines;
        for (const View& view : views) {
            const ScreenPoint middle = middle_of(view, canvas);
            add_grid_lines(lines.shapes, view, {middle.x, middle.y}, step);
        }
        return std::make_shared<LooseGeometry>(std::move(lines));
    });
}

Picks objects_in(const Space& space, std::span<const EntityIndex> objects, const BBox& area) {
    Picks some;
    for (const EntityIndex index : objects) {
        if (space.scene.bounds(index).meets(area)) some.push_back(index);
    }
    return some;
}

/// Returns an area of the drawing around the visible part. Its edges lie on a coarse grid, so it
/// stays the same while the view moves a little.
BBox around(const BBox& seen, double tolerance) {
    const double step = 8192 * tolerance;  // about a thousand pixels
    const auto down = [step](double at) { return std::floor(at / step) * step; };
    return {{down(seen.min.x), down(seen.min.y)},
            {down(seen.max.x) + step, down(seen.max.y) + step}};
}

/// Brings the highlight of a tile up to date. For very many objects that takes several frames.
void follow(CanvasState::TileHighlight& tile, const Space& space,
            CanvasState::HighlightKey wanted) {
    if (tile.over != wanted) {
        const bool is_same =
            tile.over.generation == wanted.generation && tile.over.objects == wanted.objects;
        if (!is_same || !tile.shapes) tile.shapes = std::make_shared<LooseGeometry>();
        tile.next =
            space.scene.begin_highlight(objects_in(space, wanted.objects, wanted.area),
                                        wanted.tolerance, wanted.area.center(), wanted.area);
    }
    tile.over = std::move(wanted);
    if (!tile.next) return;
    constexpr platform::Seconds budget{0.012};
    auto shapes = space.scene.go_on(space.doc, *tile.next, budget);
    if (!shapes) return;
    tile.shapes =
        std::make_shared<LooseGeometry>(LooseGeometry{tile.over.area.center(), std::move(*shapes)});
    tile.next.reset();
}

/// Returns the highlight for each view. It covers the selected objects, and the objects with which
/// the running command works. Each highlight extends a little beyond its view, and is as fine as
/// the scale of the view needs.
std::vector<std::shared_ptr<const LooseGeometry>> selection_highlights(const Frame& frame,
                                                                       std::span<const View> views,
                                                                       CanvasState& kept) {
    const Space& space = frame.app.space();
    const SharedList<EntityIndex> held =
        frame.app.active ? frame.app.active->held : SharedList<EntityIndex>();
    const SharedList<EntityIndex>& objects = kept.chosen.get({space.moment(), held}, [&] {
        if (space.selection.empty()) return held;
        Picks all = space.selection.indices();
        all.insert(all.end(), held.begin(), held.end());
        return SharedList<EntityIndex>(all);
    });
    kept.highlights.resize(objects.empty() ? 0 : views.size());
    std::vector<std::shared_ptr<const LooseGeometry>> highlights;
    for (std::size_t i = 0; i < kept.highlights.size(); ++i) {
        const double tolerance = kept_tolerance(frame, views[i].scale);
        const BBox area = around(views[i].visible(), tolerance);
        follow(kept.highlights[i], space, {space.scene.generation(), objects, tolerance, area});
        if (kept.highlights[i].next) repaint_in(0);
        highlights.push_back(kept.highlights[i].shapes);
    }
    return highlights;
}

/// Whether the view has moved within the last 0.1 seconds, so that it probably moves on.
bool in_motion(const View& view, CanvasState::Motion& last) {
    constexpr platform::Seconds rest{0.1};
    if (last.center != view.center || last.scale != view.scale) {
        last = {view.center, view.scale, platform::now()};
    }
    return platform::now() - last.at < rest;
}

}  // namespace

double shown_tolerance(const Frame& frame, double scale) {
    return 0.2 / (double{frame.window.size().pixels_per_point} * scale);
}

CanvasView canvas_view_of(const Scene& scene, const Document& document, const View& view,
                          const ScreenRect& canvas) {
    CanvasView shown{
        .scene = &scene,
        .document = &document,
        .center = view.center,
        .scale = view.scale,
        .linetype_scale = static_cast<float>(setting::number(document.settings, "ltScale")),
        .generation = scene.generation()};
    if (view.canvas == canvas) return shown;
    shown.middle = middle_of(view, canvas);
    shown.clip = ScreenRect{view.canvas.left - canvas.left, view.canvas.top - canvas.top,
                            view.canvas.right - canvas.left, view.canvas.bottom - canvas.top};
    return shown;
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
    return shown_tolerance(frame, frame.app.space().view.scale);
}

double kept_tolerance(const Frame& frame, double scale) {
    return std::exp2(std::floor(std::log2(shown_tolerance(frame, scale))));
}

std::shared_ptr<const LooseGeometry> highlight_of(const Space& space,
                                                  std::span<const EntityIndex> objects,
                                                  const Scene::SeenArea& area) {
    const P origin = area.box.center();
    return std::make_shared<LooseGeometry>(LooseGeometry{
        origin, space.scene.tessellate_highlight(space.doc, objects_in(space, objects, area.box),
                                                 area.tolerance, origin, area.box)});
}

namespace {

/// Tessellates the parts of these scenes that are in view, as finely as the views need, for at most
/// 12 milliseconds. Returns whether everything is done.
bool refine(const Frame& frame, const Document& document, std::span<const Scene::Seen> scenes) {
    constexpr platform::Seconds budget{0.012};
    return !Scene::tessellate_pending(document, scenes, budget, frame.app.toggles);
}

/// Returns the new objects that the running command would add, unless they follow the pointer. They
/// are drawn among the objects of the drawing.
Space* resting_new_objects(const Frame& frame) {
    Space* new_objects = frame.ui.canvas->new_objects.of(frame.app);
    return new_objects && !frame.app.active->command.prompt().live_transform ? new_objects
                                                                             : nullptr;
}

}  // namespace

void add_area(std::vector<Scene::Seen>& scenes, Scene& scene, const Scene::SeenArea& area) {
    const auto known = std::ranges::find(scenes, &scene, &Scene::Seen::scene);
    if (known == scenes.end()) return void(scenes.push_back({&scene, {area}}));
    known->areas.push_back(area);
}

namespace {

/// The viewports of the layout, and whether all scenes are tessellated as finely as the views need.
struct Refined {
    std::vector<CanvasView> viewports;
    bool whole = true;
};
Refined refine_all(const Frame& frame, std::span<const View> views, Space* new_objects) {
    Drawing& drawing = frame.app.drawing();
    Space& space = drawing.space();
    SeenViewports viewports = seen_viewports(frame, frame.ui.canvas->viewport_looks);
    std::vector<Scene::Seen> own, new_ones;
    // While the user edits the model, its scene shares chunks with the scenes of the viewports.
    // Such scenes have to be tessellated in one call.
    std::vector<Scene::Seen>& with = &space == &drawing.model ? viewports.scenes : own;
    for (const View& view : views) {
        const Scene::SeenArea area{view.visible(), shown_tolerance(frame, view.scale)};
        add_area(with, space.scene, area);
        if (new_objects) add_area(new_ones, new_objects->scene, area);
    }
    const bool whole = refine(frame, drawing.model.doc, viewports.scenes) &&
                       refine(frame, space.doc, own) &&
                       (!new_objects || refine(frame, new_objects->doc, new_ones));
    return {std::move(viewports.views), whole};
}

/// Draws the image at its place on the canvas. With `clip`, draws only the part inside the edited
/// viewport.
void put_on_canvas(const CanvasRenderer::Image& image, const View& view,
                   const std::optional<sheets::ViewportClip>& clip = {}) {
    if (image.again_in) repaint_in(*image.again_in);
    if (!image.texture) return;
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    const auto texture = ImTextureID(image.texture);
    const ScreenRect& place = image.place;
    if (!clip) {
        return draw.AddImage(texture, {place.left, place.top}, {place.right, place.bottom}, {0, 1},
                             {1, 0});
    }
    const std::vector<P> outline = clip->corners();
    const ScreenRect frame = view.window();
    draw.PushClipRect({frame.left, frame.top}, {frame.right, frame.bottom}, true);
    draw.PushTextureID(texture);
    for (const hatch::Triangle& triangle : hatch::triangulate_fill({&outline, 1})) {
        draw.PrimReserve(3, 3);
        for (const P corner : {triangle.a, triangle.b, triangle.c}) {
            const ScreenPoint at = view.world_to_screen(corner);
            draw.PrimVtx(
                {at.x, at.y},
                {(at.x - place.left) / place.width(), (place.bottom - at.y) / place.height()},
                IM_COL32_WHITE);
        }
    }
    draw.PopTextureID();
    draw.PopClipRect();
}

/// Returns the part of the canvas that the edited viewport takes, rounded outwards to whole screen
/// points.
ScreenRect part_of_canvas(const View& view) {
    const ScreenRect frame = view.window();
    return {std::max(std::floor(frame.left), view.canvas.left),
            std::max(std::floor(frame.top), view.canvas.top),
            std::min(std::ceil(frame.right), view.canvas.right),
            std::min(std::ceil(frame.bottom), view.canvas.bottom)};
}

CanvasPicture::Subject subject_of(const Drawing& drawing) {
    using Subject = CanvasPicture::Subject;
    if (drawing.shown == Drawing::Shown::Block) return {drawing.serial, 0, Subject::Block};
    if (drawing.shown == Drawing::Shown::Model) return {drawing.serial, 0, Subject::Model};
    return {drawing.serial, drawing.sheet->layout, Subject::Sheet};
}

}  // namespace

Rgba canvas_color(const Drawing& drawing) {
    return drawing.shown == Drawing::Shown::Sheet ? theme::paper_desk : theme::canvas;
}

void paint_drawing(Frame& frame) {
    const Drawing& drawing = frame.app.drawing();
    Space& space = frame.app.space();
    const ScreenRect& canvas = frame.ui.canvas_place;
    const std::vector<View> views = tile_views(space, tiles_of(drawing, canvas));
    Space* new_objects = resting_new_objects(frame);
    Refined refined = refine_all(frame, views, new_objects);
    CanvasState& state = *frame.ui.canvas;
    // Requests another frame while the scenes aren't fine enough. One more frame follows after
    // that, in which the scenes free their working memory.
    if (!refined.whole || !state.refined) repaint_in(0);
    state.refined = refined.whole;
    if (auto notice = space.scene.take_message()) frame.app.say(std::move(*notice));
    if (!frame.toolkit.has_gpu()) return say_that_nothing_shows(canvas);
    if (!state.renderer) state.renderer = std::make_unique<CanvasRenderer>();

    CanvasPicture picture{.subject = subject_of(drawing),
                          .canvas = canvas,
                          .pixels_per_point = frame.window.size().pixels_per_point,
                          .background = canvas_color(drawing),
                          .lineweights = frame.app.aids->lineweights,
                          .toggles = frame.app.toggles,
                          .refined = refined.whole};
    const std::optional<sheets::ViewportClip> clip = sheets::edited_clip(drawing);
    if (drawing.shown == Drawing::Shown::Sheet) {
        const View paper = sheets::paper_view(drawing);
        picture.paper = paper_on_screen(*drawing.current_layout(), paper);
        // Without a graphics card, the picture follows a moving view some frames late. So the paper
        // is also drawn as this white rectangle, which moves at once.
        Pen().fill(picture.paper, theme::rgb(255, 255, 255));
        picture.ground = paper_of(*drawing.current_layout(), paper, state.paper);
        picture.viewports = std::move(refined.viewports);
        if (clip) {
            CanvasPicture around = picture;
            around.views = {
                canvas_view_of(drawing.sheet->scene, drawing.sheet->doc, paper, canvas)};
            put_on_canvas(state.renderer->draw_around(around), space.view);
            picture.subject.kind = CanvasPicture::Subject::Viewport;
            picture.canvas = part_of_canvas(space.view);
            picture.background = theme::rgb(255, 255, 255);
            picture.paper = picture.canvas;
            picture.ground = {};
            picture.viewports =
                seen_in_edited(std::move(picture.viewports), drawing.sheet->inside->viewport,
                               canvas, picture.canvas);
            // Also draws notes and other objects of the layout that overlap the edited viewport.
            // The model is drawn above them.
            picture.viewports.push_back(
                canvas_view_of(drawing.sheet->scene, drawing.sheet->doc, paper, picture.canvas));
        }
    } else if (frame.app.aids->grid) {
        picture.ground = grid(space.doc, views, canvas, state.grid);
    }
    state.place = picture.canvas;
    // If the edited viewport is out of view, nothing else has to be drawn.
    if (picture.canvas.width() <= 0 || picture.canvas.height() <= 0) return;
    for (const View& view : views) {
        picture.views.push_back(canvas_view_of(space.scene, space.doc, view, picture.canvas));
        if (new_objects)
            picture.new_objects.push_back(
                canvas_view_of(new_objects->scene, new_objects->doc, view, picture.canvas));
    }
    picture.highlights = selection_highlights(frame, views, state);
    put_on_canvas(state.renderer->draw(picture, in_motion(space.view, state.motion)), space.view,
                  clip);
}

}  // namespace quv::ui
