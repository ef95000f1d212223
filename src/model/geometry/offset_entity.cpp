#include "model/geometry/geom.h"
#include "model/geometry/outline.h"

// Makes copies of whole entities that run beside them at a constant distance.
namespace quv::geom {
namespace {

/// Returns the direction of a path at a position. At a corner, returns the sum of the directions
/// before and after the corner. For a point beside a sharp corner, one of these directions alone
/// could give the wrong side of the path.
P heading(const Path& path, double t) {
    const std::size_t n = path.segs.size(), i = static_cast<std::size_t>(t);
    const double share = t - static_cast<double>(i);
    if (share > 0) return path::heading(path.segs[i], share);
    if (!path.closed && i == 0) return path::heading(path.segs.front(), 0);
    if (!path.closed && i == n) return path::heading(path.segs.back(), 1);
    return path::heading(path.segs[(i + n - 1) % n], 1) + path::heading(path.segs[i % n], 0);
}

/// Whether a point lies to the left of a path. The place on the path that is nearest to the point
/// decides.
bool is_left_of(const Path& path, P point) {
    const double t = path::nearest_param(path.segs, point);
    return cross(heading(path, t), point - path.at(t)) >= 0;
}

/// Returns how far a point lies to the left of a segment. The result is negative for a point to the
/// right. The segment counts as extended beyond its ends.
double way_left(const PathSeg& segment, P point) {
    if (!segment.arc) return cross(unit_towards(segment.a, segment.b), point - segment.a);
    const double inwards = segment.r - distance(segment.c, point);
    return segment.sweep < 0 ? -inwards : inwards;
}

/// Removes segments that are too short to have a direction, and connects their neighbours. Files
/// may contain the same vertex twice, with a small gap between the two. So vertices closer than
/// `apart` count as one.
void drop_doubles(Path& path, double apart) {
    std::vector<PathSeg> sides;
    const auto connect = [](PathSeg& before, PathSeg& after) {
        if (is_one_place(before.last(), after.first())) return;
        if (!after.arc) {
            after.a = before.last();
        } else if (!before.arc) {
            before.b = after.first();
        }
    };
    for (const PathSeg& segment : path.segs) {
        const P start = sides.empty() ? segment.first() : sides.back().last();
        const double tolerance = std::max(point_tolerance({start}), apart);
        if (segment.length() <= tolerance && distance(start, segment.last()) <= tolerance) continue;
        sides.push_back(segment);
        if (sides.size() > 1) connect(sides[sides.size() - 2], sides.back());
    }
    if (path.closed && sides.size() > 1) connect(sides.back(), sides.front());
    path.segs = std::move(sides);
}

/// Returns the path of a geometry that is to be offset by `distance`. Leaves out segments of a
/// polyline that are tiny compared with this distance: they are gaps between two vertices that
/// should be one.
std::optional<Path> course_of(const Geom& geom, double distance = 0) {
    auto course = path::from_geom_sampled(geom);
    if (!course) return {};
    const Pline* pline = std::get_if<Pline>(&geom);
    drop_doubles(*course, pline ? 1e-4 * std::min(distance, path::length(course->segs)) : 0);
    if (course->segs.empty()) return {};
    if (pline && comes_back(*pline)) course->closed = true;
    return course;
}

std::optional<Geom> offset_path(const Geom& geom, double distance, P side) {
    const auto course = course_of(geom, distance);
    if (!course) return {};
    const auto beside = path::offset(*course, is_left_of(*course, side) ? distance : -distance);
    if (!beside) return {};
    if (!std::holds_alternative<Pline>(geom)) return path::to_geom(*beside);
    return path::to_polyline(*beside);
}

std::optional<double> offset_radius(P center, double r, double distance_, P side) {
    const double moved = distance(center, side) > r ? r + distance_ : r - distance_;
    return moved > 1e-9 ? std::optional(moved) : std::nullopt;
}

std::optional<Geom> offset_geom(const Geom& geom, double distance, P side) {
    if (const auto* line = std::get_if<Line>(&geom)) {
        const P ahead = unit_towards(line->a, line->b);
        const bool left = cross(ahead, side - line->a) >= 0;
        const P aside = left_of(ahead) * (left ? distance : -distance);
        return Line{line->a + aside, line->b + aside};
    }
    if (const auto* circle = std::get_if<Circle>(&geom)) {
        const auto r = offset_radius(circle->c, circle->r, distance, side);
        return r ? std::optional<Geom>(Circle{circle->c, *r}) : std::nullopt;
    }
    if (const auto* arc = std::get_if<Arc>(&geom)) {
        const auto r = offset_radius(arc->c, arc->r, distance, side);
        return r ? std::optional<Geom>(Arc{arc->c, *r, arc->a1, arc->a2}) : std::nullopt;
    }
    return offset_path(geom, distance, side);
}

}  // namespace

bool is_left_of(const Pline& pline, P point) {
    const auto course = course_of(pline);
    return course && is_left_of(*course, point);
}

std::optional<double> offset_distance(const Entity& entity, P through) {
    const auto course = course_of(entity.geom);
    if (!course) return {};
    // The offset copy of a single line or arc may have to be extended to reach `through`. So the
    // distance is measured from the endless line or the full circle.
    const std::size_t n = course->segs.size();
    if (n == 1) return std::abs(way_left(course->segs.front(), through));
    const double t = path::nearest_param(course->segs, through);
    const std::size_t i = static_cast<std::size_t>(t);
    const double side = is_left_of(*course, through) ? 1 : -1;
    const auto distance_from = [&](std::size_t segment) {
        return side * way_left(course->segs[segment % n], through);
    };
    if (t != static_cast<double>(i)) return distance_from(i);
    if (!course->closed && (i == 0 || i == n)) return distance_from(i == 0 ? 0 : n - 1);
    // The nearest place on the path is a corner, and `through` lies on the outside of it. The
    // offset copies of both segments are extended there until they meet. They reach `through` at
    // the larger of its distances from the two extended segments.
    return std::max(distance_from(i + n - 1), distance_from(i));
}

std::optional<Entity> offset_entity(const Entity& entity, double distance, P side) {
    auto geom = offset_geom(entity.geom, distance, side);
    if (!geom) return {};
    Entity copy = entity;
    copy.geom = std::move(*geom);
    copy.id = 0;
    copy.group = 0;
    copy.retain_style_props();
    return copy;
}

}  // namespace quv::geom
