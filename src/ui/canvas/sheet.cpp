/*
 * Works out what the canvas shows of a layout: the paper with its shadow, the model through each
 * viewport, and the light areas for overlays. Places on the paper go through the view of the paper
 * to points on the canvas. `seen_viewports` makes one view for each viewport it uses and collects
 * which area of which scene is needed. `seen_in_edited` takes such views and moves them into the
 * part of the canvas that the edited viewport covers. The shapes of the paper and the looks of the
 * viewports are kept by the caller, together with the values from which they were made.
 */
#include "ui/canvas/sheet.h"

#include <algorithm>

#include "app/sheets/viewport_clip.h"
#include "app/sheets/viewport_editing.h"
#include "model/geometry/clip.h"
#include "model/layouts/plot_set.h"
#include "ui/canvas/canvas.h"

namespace quv::ui {
namespace {

/// Converts places on the paper to coordinates on the canvas: screen points from its centre, with y
/// upwards. Shapes are clipped far outside of the canvas, where the GPU would have large rounding
/// errors.
class OnCanvas {
  public:
    // Keeps a reference to `view`, so the view has to outlive this object.
    explicit OnCanvas(const View& view) : view_(view) {
        // On a canvas of 800 by 600 points, `far` is 1400, while the edges of the canvas are 400
        // and 300 points from its centre. Edges that arise from clipping thus stay out of sight.
        const double far = double{view.canvas.width()} + view.canvas.height();
        reach_ = BBox::around({-far, -far}, {far, far});
    }
    BBox box(const BBox& on_paper) const {
        return BBox{place(on_paper.min), place(on_paper.max)}.common(reach_);
    }
    std::vector<P> outline(std::vector<P> on_paper) const {
        for (P& p : on_paper) p = place(p);
        return geom::clip_outline(on_paper, reach_);
    }

  private:
    P place(P on_paper) const { return (on_paper - view_.center) * view_.scale; }
    const View& view_;
    BBox reach_;
};

/// Returns the view of the model through a viewport, placed and clipped as it is plotted.
CanvasView through(const Viewport& viewport, const Space& model, const Scene& scene,
                   const View& paper) {
    CanvasView seen =
        canvas_view_of(scene, model.doc, sheets::through_viewport(viewport, paper), paper.canvas);
    sheets::ViewportClip clip = sheets::clip_of(viewport);
    const OnCanvas canvas(paper);
    const BBox frame = canvas.box(clip.box);
    // `frame` counts from the centre with y upwards, but `clip` counts from the upper left corner
    // with y downwards. So the largest y of the frame becomes the top. On a canvas 600 points
    // high, a frame from y = -100 to y = 200 gives a clip from 100 to 400.
    const float right = paper.canvas.width() / 2, down = paper.canvas.height() / 2;
    seen.clip =
        ScreenRect{right + static_cast<float>(frame.min.x), down - static_cast<float>(frame.max.y),
                   right + static_cast<float>(frame.max.x), down - static_cast<float>(frame.min.y)};
    if (!clip.outline.empty()) {
        seen.outline = canvas.outline(std::move(clip.outline));
        // If the viewport is out of view, its outline on the canvas is empty. But an empty
        // `CanvasView::outline` means that the view has no outline and shows everything. So an
        // empty `clip` rectangle hides the view.
        if (seen.outline.empty()) seen.clip = ScreenRect{0, 0, 0, 0};
    }
    return seen;
}

void add_box(RawVector<PlainVertex>& triangles, const BBox& box, Rgba color) {
    if (!box.valid()) return;
    // Both triangles share the diagonal from `a` to `c`. They fill the box only if the corners
    // come in order around it.
    const auto [a, b, c, d] = box.corners();
    for (const P p : {a, b, c, a, c, d}) {
        triangles.push_back({static_cast<float>(p.x), static_cast<float>(p.y), color, 0});
    }
}

}  // namespace

ScreenRect paper_on_screen(const Layout& layout, const View& paper) {
    const auto [width, height] = sheet_size(layout);
    const ScreenPoint low = paper.world_to_screen({0, 0});
    const ScreenPoint high = paper.world_to_screen({width, height});
    // Heights on the paper grow upwards and those on the screen downwards, so the upper corner
    // gives the top of the rectangle. The result isn't cut to the canvas.
    return {low.x, high.y, high.x, low.y};
}

LightAreas light_areas_of(const Drawing& drawing) {
    const Layout* layout = drawing.current_layout();
    if (drawing.shown != Drawing::Shown::Sheet || !layout) return LightAreas();
    const View paper = sheets::paper_view(drawing);
    const auto on_screen = [&paper](const auto& corners) {
        LightAreas::Outline outline;
        for (const P corner : corners) {
            const ScreenPoint at = paper.world_to_screen(corner);
            outline.push_back({at.x, at.y});
        }
        return outline;
    };
    const auto [width, height] = sheet_size(*layout);
    const BBox sheet{{0, 0}, {width, height}};
    LightAreas::Outline viewport;
    if (drawing.in_viewport() && drawing.edited_viewport()) {
        const sheets::ViewportClip clip = sheets::clip_of(*drawing.edited_viewport());
        // `LightAreas` needs the outlines of all white parts of the canvas: the paper and the
        // edited viewport. If the viewport lies on the paper completely, the outline of the paper
        // is enough.
        if (!sheet.contains(clip.box)) viewport = on_screen(clip.corners());
    }
    // The edge has a fixed width on the screen. It's converted to units of the paper, because the
    // sheet is grown before its corners are placed on the screen.
    const double edge = paper.pixels(double{CanvasPicture::paper_edge});
    return LightAreas(on_screen(sheet.grown(edge).corners()), std::move(viewport));
}

std::shared_ptr<const LooseGeometry> paper_of(const Layout& layout, const View& view,
                                              CachedShapes<PaperPlace>& kept) {
    return kept.get({view, sheet_size(layout)}, [&] {
        const auto [width, height] = sheet_size(layout);
        // The offset is converted to units of the paper, so the shadow lies four points to the
        // right and below at each scale.
        const P shadow = P{4, -4} * view.pixels(1);
        const OnCanvas canvas(view);
        LooseGeometry ground;
        RawVector<PlainVertex>& fills = ground.shapes.fills;
        // The shadow comes first, so the paper covers it except for a strip along the right and
        // lower edges.
        add_box(fills, canvas.box({shadow, P{width, height} + shadow}), theme::rgb(0, 0, 0, 120));
        add_box(fills, canvas.box({{0, 0}, {width, height}}), theme::rgb(255, 255, 255));
        return std::make_shared<LooseGeometry>(std::move(ground));
    });
}

SeenViewports seen_viewports(const Frame& frame, ViewportLooks& kept) {
    constexpr std::size_t most_viewports = 63;
    Drawing& drawing = frame.app.drawing();
    const Layout* layout = drawing.current_layout();
    if (drawing.shown != Drawing::Shown::Sheet || !layout) return {};
    // Viewports after the first `most_viewports` get no view. The minimum is needed because
    // `first` must not be asked for more elements than there are.
    const std::span viewports =
        std::span(layout->viewports).first(std::min(layout->viewports.size(), most_viewports));

    SheetState state{drawing.serial, drawing.changes, layout->number};
    for (const Viewport& viewport : viewports) state.scales.push_back(viewport.scale);
    const auto& looks = kept.get(std::move(state), [&] {
        std::vector<SceneLook> all;
        for (const Viewport& viewport : viewports) {
            all.push_back(sheets::look_through(viewport, drawing.model.doc));
        }
        return all;
    });
    // `looks` has one entry for each viewport, in the same order. The loop below relies on
    // `scenes` having this order and length, too.
    const std::vector<Scene*> scenes = drawing.viewport_scenes.of(drawing.model.scene, looks);
    const View paper = sheets::paper_view(drawing);
    const CanvasPicture picture{.canvas = paper.canvas};
    SeenViewports seen;
    for (std::size_t i = 0; i < viewports.size(); ++i) {
        // This reference into `views` is valid only until the next `emplace_back`, so it must not
        // be used beyond one round of the loop.
        const CanvasView& view =
            seen.views.emplace_back(through(viewports[i], drawing.model, *scenes[i], paper));
        const BBox window = seen_through(picture, view);
        // A viewport out of view keeps its entry in `views`, so the indices there stay those of
        // the layout's viewports. Only its scene gets no area.
        if (!window.valid()) continue;
        add_area(seen.scenes, *scenes[i], {window, shown_tolerance(frame, view.scale)});
    }
    return seen;
}

std::vector<CanvasView> seen_in_edited(std::vector<CanvasView> viewports, std::size_t edited,
                                       const ScreenRect& canvas, const ScreenRect& part) {
    // An index beyond the end removes nothing.
    if (edited < viewports.size()) {
        viewports.erase(viewports.begin() + static_cast<std::ptrdiff_t>(edited));
    }
    // Two offsets are needed, as clips count from the upper left corner, but middles and outlines
    // from the centre. For a canvas from (0, 0) to (800, 600) and a part from (500, 100) to (700,
    // 300), clips move by 500 to the left and 100 up. The centres are (400, 300) and (600, 200),
    // so `way` is (-200, -100), with y upwards.
    const float left = part.left - canvas.left, top = part.top - canvas.top;
    const ScreenPoint from = canvas.center(), to = part.center();
    const P way{double{from.x} - to.x, double{to.y} - from.y};
    for (CanvasView& view : viewports) {
        view.middle.x += static_cast<float>(way.x);
        view.middle.y += static_cast<float>(way.y);
        for (P& corner : view.outline) corner = corner + way;
        if (!view.clip) continue;
        view.clip = ScreenRect{view.clip->left - left, view.clip->top - top,
                               view.clip->right - left, view.clip->bottom - top};
    }
    // This has to come after the move, because `part` is now the canvas against which the views
    // are checked.
    std::erase_if(viewports, [&](const CanvasView& view) {
        return !seen_through({.canvas = part}, view).valid();
    });
    return viewports;
}

}  // namespace quv::ui
