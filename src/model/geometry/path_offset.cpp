#include "model/geometry/geom.h"
#include "model/geometry/outline.h"

// Copies beside an object: every segment moves sideways, then neighbours are
// joined where they meet.
namespace quv {
namespace path {
namespace {

/// Neighbours that turn by less than this are joined between their ends. Where
/// nearly parallel lines cross is decided by rounding, not by the drawing.
constexpr double smooth_turn = 1e-5;

std::optional<PathSeg> beside(PathSeg segment, double distance) {
    if (segment.arc) {
        segment.r -= segment.sweep < 0 ? -distance : distance;
        if (!(segment.r > 1e-10)) return {};
        return segment;
    }
    const double length = segment.length();
    if (!(length > 1e-12)) return {};
    const P aside = left_of(segment.b - segment.a) * (distance / length);
    return PathSeg::line(segment.a + aside, segment.b + aside);
}

std::vector<P> line_meets_circle(const PathSeg& line, const PathSeg& arc) {
    std::vector<P> points;
    for (const double t : geom::line_circle_params(line.a, line.b, arc.c, arc.r)) {
        points.push_back(line.at(t));
    }
    return points;
}

/// Where the courses of two segments cross, beyond their ends too.
std::vector<P> crossings(const PathSeg& s1, const PathSeg& s2) {
    if (s1.arc && s2.arc) return geom::circle_circle_points(s1.c, s1.r, s2.c, s2.r);
    if (s1.arc) return line_meets_circle(s2, s1);
    if (s2.arc) return line_meets_circle(s1, s2);
    const auto point = geom::crossing({s1.a, s1.b}, {s2.a, s2.b});
    return point ? std::vector{*point} : std::vector<P>();
}

std::optional<P> corner(const PathSeg& before, const PathSeg& after, double offset) {
    const P end = before.last(), start = after.first();
    const double gap = distance(end, start);
    if (gap < 1e-9) return end;
    if (gap < smooth_turn * std::abs(offset)) return midpoint(end, start);
    std::optional<P> best;
    double shortest = std::numeric_limits<double>::infinity();
    for (const P p : crossings(before, after)) {
        const double detour = distance(p, end) + distance(p, start);
        if (detour >= shortest) continue;
        shortest = detour;
        best = p;
    }
    return best;
}

/// A moved segment, cut or lengthened to run from a to b; nothing when it would
/// vanish or run the other way.
std::optional<PathSeg> between(const PathSeg& moved, P a, P b) {
    const double chord = distance(a, b);
    if (!std::isfinite(chord) || chord < 1e-10) return {};
    if (!moved.arc) {
        if (!(dot(b - a, moved.b - moved.a) > 0)) return {};
        return PathSeg::line(a, b);
    }
    const double start = direction(a - moved.c), end = direction(b - moved.c);
    const double sweep =
        moved.sweep > 0 ? full_turn_remainder(end - start) : -full_turn_remainder(start - end);
    if (std::abs(sweep - moved.sweep) > pi || std::abs(sweep) < 1e-10) return {};
    return PathSeg::around(moved.c, moved.r, start, sweep);
}

/// Whether the copy of an outline is none itself, as where a neck or the mouth of a slot has
/// no room for both sides. What meets itself already may be anything.
bool has_no_room(const Path& copy, const Path& outline, double distance) {
    if (!outline.closed) return false;
    const double least = 0.999 * std::abs(distance) - geom::closeness({outline.at(0)});
    const bool spoilt = (least > 0 && is_nearer(copy, outline, least)) || crosses_itself(copy);
    return spoilt && is_simple(outline);
}

}  // namespace

std::optional<Path> offset(const Path& path, double distance) {
    std::vector<PathSeg> moved;
    moved.reserve(path.segs.size());
    for (const PathSeg& segment : path.segs) {
        const auto next = beside(segment, distance);
        if (!next) return {};
        moved.push_back(*next);
    }
    const std::size_t n = moved.size();
    if (n == 0) return {};
    if (n == 1) return Path{moved, path.closed};

    std::vector<P> corners(n + 1);
    for (std::size_t i = path.closed ? 0 : 1; i < n; ++i) {
        const auto meeting = corner(moved[(i + n - 1) % n], moved[i], distance);
        if (!meeting) return {};
        corners[i] = *meeting;
    }
    if (!path.closed) corners[0] = moved.front().first();
    corners[n] = path.closed ? corners[0] : moved.back().last();

    Path result{{}, path.closed};
    result.segs.reserve(n);
    for (std::size_t i = 0; i < n; ++i) {
        const auto segment = between(moved[i], corners[i], corners[i + 1]);
        if (!segment) return {};
        result.segs.push_back(*segment);
    }
    if (has_no_room(result, path, distance)) return {};
    return result;
}

}  // namespace path

namespace geom {
namespace {

/// The way a path goes at a position; at a corner the mean of both ways, since
/// either alone takes the wrong side of a sharp one.
P heading(const Path& path, double t) {
    const std::size_t n = path.segs.size(), i = static_cast<std::size_t>(t);
    const double share = t - static_cast<double>(i);
    if (share > 0) return path::heading(path.segs[i], share);
    if (!path.closed && i == 0) return path::heading(path.segs.front(), 0);
    if (!path.closed && i == n) return path::heading(path.segs.back(), 1);
    return path::heading(path.segs[(i + n - 1) % n], 1) + path::heading(path.segs[i % n], 0);
}

/// Whether a point lies to the left of a path, seen from the nearest place on it.
bool is_left_of(const Path& path, P point) {
    const double t = path::nearest_param(path.segs, point);
    return cross(heading(path, t), point - path.at(t)) >= 0;
}

/// How far a point lies to the left of a segment's course, which goes on beyond its ends.
double way_left(const PathSeg& segment, P point) {
    if (!segment.arc) return cross(unit_towards(segment.a, segment.b), point - segment.a);
    const double inwards = segment.r - distance(segment.c, point);
    return segment.sweep < 0 ? -inwards : inwards;
}

/// Without doubled vertices, between which there is no way to have sides.
std::optional<Path> course_of(const Geom& geom) {
    auto course = path::from_geom_sampled(geom);
    if (!course) return {};
    std::erase_if(course->segs, [](const PathSeg& segment) {
        return segment.length() <= closeness({segment.first()});
    });
    if (course->segs.empty()) return {};
    const Pline* pline = std::get_if<Pline>(&geom);
    if (pline && comes_back(*pline)) course->closed = true;
    return course;
}

std::optional<Geom> offset_path(const Geom& geom, double distance, P side) {
    const auto course = course_of(geom);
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
    // Lines, arcs and circles go on around the point wherever it lies.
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
    // Outside a corner the copies of both segments go on until they meet.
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

}  // namespace geom
}  // namespace quv
