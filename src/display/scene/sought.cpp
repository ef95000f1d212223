#include "display/scene/sought.h"

#include <algorithm>
#include <array>
#include <span>

#include "display/tess/wide_polyline.h"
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

/// Whether an ellipse, whose first axis has the direction `turned`, may run through the rectangle.
/// It doesn't if the whole rectangle lies inside the ellipse or outside it.
bool runs_through(P center, double rx, double ry, double turned, const BBox& rectangle) {
    if (!(rx > 0 && ry > 0)) return true;
    const P along = at_angle(turned);
    // Applies the transform that would turn the ellipse into a circle with radius 1 around the
    // origin. Only the corners of the rectangle have to be transformed, since the result for the
    // ellipse is known.
    std::array<P, 4> corners = rectangle.corners();
    for (P& corner : corners) {
        const P to = corner - center;
        corner = {dot(along, to) / rx, cross(along, to) / ry};
    }
    if (std::ranges::all_of(corners, [](P corner) { return length(corner) < 1; })) return false;
    if (rectangle.contains(center)) return true;
    // The coordinates of `corners` are scaled so that the ellipse is a circle with radius 1. The
    // added 1e-6 allows for rounding errors.
    constexpr double reach = 1 + 1e-6;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        if (geom::distance_to_segment({}, corners[i], corners[(i + 1) % 4]) <= reach) return true;
    }
    return false;
}

/// Whether the convex hull of the points may meet the rectangle. Two convex shapes are apart if
/// they lie on different sides of a line along an edge of one of them. So this function tries the
/// edges of the rectangle, and the lines through each pair of points.
bool may_meet(std::span<const P> points, const BBox& rectangle) {
    BBox box;
    for (const P point : points) box.add(point);
    if (!box.meets(rectangle)) return false;
    const auto range_across = [](const auto& places, P from, P way) {
        double least = 0, most = 0;
        for (bool first = true; const P place : places) {
            const double side = cross(way, place - from);
            least = first ? side : std::min(least, side);
            most = first ? side : std::max(most, side);
            first = false;
        }
        return std::pair(least, most);
    };
    for (std::size_t i = 0; i < points.size(); ++i) {
        for (std::size_t j = i + 1; j < points.size(); ++j) {
            const P way = points[j] - points[i];
            const auto own = range_across(points, points[i], way);
            const auto other = range_across(rectangle.corners(), points[i], way);
            if (own.second < other.first || other.second < own.first) return false;
        }
    }
    return true;
}

/// Whether the spline may run through the rectangle. Each piece of a spline lies within the convex
/// hull of the `degree + 1` control points that shape it.
bool runs_through(const Spline& spline, const BBox& rectangle) {
    constexpr std::uint64_t highest_degree = 5;
    const bool pulls =
        std::ranges::all_of(spline.weights, [](double weight) { return weight > 0; });
    if (!pulls || spline.degree > highest_degree) return true;
    const std::span<const P> points(spline.pts);
    const std::size_t shaping = std::max<std::size_t>(spline.degree, 1) + 1;
    if (points.size() <= shaping) return may_meet(points, rectangle);
    for (std::size_t i = 0; i + shaping <= points.size(); ++i) {
        if (may_meet(points.subspan(i, shaping), rectangle)) return true;
    }
    return false;
}

}  // namespace

bool runs_through(const Entity& entity, const BBox& rectangle) {
    if (const Line* line = entity.as<Line>())
        return entity.props.present() || geom::segment_hits_box(line->a, line->b, rectangle);
    if (const Pline* pline = entity.as<Pline>())
        return runs_through(*pline, rectangle.grown(tess::reach_beside(entity.props)));
    if (const Circle* circle = entity.as<Circle>())
        return runs_through(circle->c, circle->r, circle->r, 0, rectangle);
    if (const Arc* arc = entity.as<Arc>())
        return runs_through(arc->c, arc->r, arc->r, 0, rectangle);
    if (const Ellipse* e = entity.as<Ellipse>())
        return runs_through(e->c, e->rx, e->ry, e->rot, rectangle);
    if (const Spline* spline = entity.as<Spline>()) return runs_through(*spline, rectangle);
    return true;
}

bool has_center(const Entity& entity) {
    const Pline* pline = entity.as<Pline>();
    return entity.as<Circle>() || entity.as<Arc>() || entity.as<Ellipse>() || entity.as<Donut>() ||
           entity.as<Insert>() || (pline && !pline->bulges.empty());
}

}  // namespace quv
