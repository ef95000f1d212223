#include "display/scene/sought.h"

#include <algorithm>

#include "display/tess/curves.h"
#include "model/geometry/geom.h"

namespace quv {
namespace {

bool runs_through(const Pline& pline, const BBox& rectangle) {
    for (std::size_t i = 0; i < pline.segment_count(); ++i) {
        const P a = pline.pts[i], b = pline.pts[i + 1 < pline.pts.size() ? i + 1 : 0];
        if (pline.bulge(i) != 0) {
            if (path::bounds(path::segment(pline, i)).meets(rectangle)) return true;
        } else if (BBox::around(a, b).meets(rectangle) && geom::segment_hits_box(a, b, rectangle)) {
            return true;
        }
    }
    return pline.segment_count() == 0;
}

/// Then no point of the curve lies in the rectangle.
bool is_around(P center, double rx, double ry, double turned, const BBox& rectangle) {
    const P along = at_angle(turned);
    return std::ranges::all_of(rectangle.corners(), [&](P corner) {
        const P to = corner - center;
        return length({dot(along, to) / rx, cross(along, to) / ry}) < 1;
    });
}

}  // namespace

bool runs_through(const Entity& entity, const BBox& rectangle) {
    if (const Line* line = entity.as<Line>())
        return entity.props.present() || geom::segment_hits_box(line->a, line->b, rectangle);
    if (const Pline* pline = entity.as<Pline>())
        return runs_through(*pline, rectangle.grown(tess::half_width(entity.props)));
    if (const Circle* circle = entity.as<Circle>())
        return !is_around(circle->c, circle->r, circle->r, 0, rectangle);
    if (const Arc* arc = entity.as<Arc>()) return !is_around(arc->c, arc->r, arc->r, 0, rectangle);
    if (const Ellipse* e = entity.as<Ellipse>())
        return !is_around(e->c, e->rx, e->ry, e->rot, rectangle);
    return true;
}

bool has_center(const Entity& entity) {
    const Pline* pline = entity.as<Pline>();
    return entity.as<Circle>() || entity.as<Arc>() || entity.as<Ellipse>() || entity.as<Donut>() ||
           entity.as<Insert>() || (pline && !pline->bulges.empty());
}

}  // namespace quv
