/*
 * Works out the area in which a viewport shows the model, and whether an object reaches into it.
 * `clip_of` gives the area in sheet coordinates, `shown_clip` converts it to model coordinates
 * while a viewport is edited, and `edited_clip` builds on that. Tests of objects go from cheap to
 * exact: bounds first, then the entities of the object, then their drawn lines against the
 * outline.
 */
#include "app/sheets/viewport_clip.h"

#include <algorithm>

#include "display/scene/block_contents.h"
#include "model/geometry/geom.h"

namespace quv::sheets {

bool ViewportClip::contains(P p) const {
    return box.contains(p) && (outline.empty() || geom::point_in_polygon(outline, p));
}

bool ViewportClip::shows(const Space& space, EntityIndex index) const {
    // Bounds inside the box settle the matter only without an outline, because a polygon can leave
    // out parts of its box.
    if (outline.empty() && box.contains(space.scene.bounds(index))) return true;
    const double tolerance = space.view.pixels(0.2);
    // The visitor answers true while nothing has been found, so a visit that yields false means
    // that some entity is shown.
    const auto lies_beside = [&](const Entity& shown, const StyleContext& own) {
        return !shows(shown, own, tolerance);
    };
    return !BlockContents().visit_shown(space.scene.styles(space.doc), *space.doc.entity(index),
                                        box, lies_beside);
}

bool ViewportClip::shows(const Entity& entity, const StyleContext& styles, double tolerance) const {
    if (!tess::meets(entity, styles, box, tolerance)) return false;
    if (outline.empty()) return true;
    const auto crosses_outline = [&](P a, P b) {
        for (std::size_t i = 0; i < outline.size(); ++i) {
            const P c = outline[i], d = outline[(i + 1) % outline.size()];
            // The ends of each segment must lie strictly on opposite sides of the other.
            // (0,0)-(4,0) and (2,-1)-(2,1) give -16 twice and cross; a mere touch gives 0 and
            // doesn't count.
            if (cross(b - a, c - a) * cross(b - a, d - a) < 0 &&
                cross(d - c, a - c) * cross(d - c, b - c) < 0)
                return true;
        }
        return false;
    };
    const std::vector<tess::Chords> shown = tess::outlines(entity, styles, tolerance);
    if (shown.empty()) return contains(tess::bounds(entity, styles).center());
    return std::ranges::any_of(shown, [&](const tess::Chords& chords) {
        const std::vector<P>& points = chords.points;
        for (std::size_t i = 0; i < points.size(); ++i) {
            if (contains(points[i]) || (i > 0 && crosses_outline(points[i - 1], points[i])))
                return true;
        }
        return false;
    });
}

std::vector<P> ViewportClip::corners() const {
    if (!outline.empty()) return outline;
    const auto corners = box.corners();
    return {corners.begin(), corners.end()};
}

ViewportClip clip_of(const Viewport& viewport) {
    ViewportClip clip{BBox::around({viewport.x1, viewport.y1}, {viewport.x2, viewport.y2}), {}};
    if (viewport.clip) clip.outline = *viewport.clip;
    return clip;
}

ViewportClip shown_clip(const Drawing& drawing, const Viewport& viewport) {
    ViewportClip clip = clip_of(viewport);
    if (!drawing.in_viewport()) return clip;
    const View &paper = drawing.sheet->view, &model = drawing.model.view;
    const auto in_model = [&](P on_paper) {
        // Keeps the distance from the middle of the canvas in pixels. With scales of 4 on paper
        // and 2 in the model, 10 sheet units become 20 model units, and both are 40 pixels.
        return model.center + (on_paper - paper.center) * (paper.scale / model.scale);
    };
    clip.box = {in_model(clip.box.min), in_model(clip.box.max)};
    for (P& p : clip.outline) p = in_model(p);
    return clip;
}

std::optional<ViewportClip> edited_clip(const Drawing& drawing) {
    const Viewport* viewport = drawing.in_viewport() ? drawing.edited_viewport() : nullptr;
    if (!viewport) return {};
    return shown_clip(drawing, *viewport);
}

View paper_view(const Drawing& drawing) {
    View view = drawing.sheet->view;
    view.take_canvas_of(drawing.space().view);
    return view;
}

}  // namespace quv::sheets
