#include "model/geometry/geom.h"
#include "model/geometry/outline.h"

// Offsets a path: makes a copy that runs beside it at a constant distance.
//
// 1. Every segment is moved sideways.
// 2. Neighbours are lengthened or cut to where they meet. A rectangle of 10 × 6 with a distance of
//    1 to the inside becomes one of 8 × 4.
// 3. Some segments are too short for that. If a corner of the rectangle has a chamfer of length 1,
//    and the distance is 2, the moved chamfer would run backwards. The copy then has loops, which
//    come too close to the path. `parts_with_room` removes these loops, and keeps the parts of the
//    copy that have the right distance.
namespace quv::path {
namespace {

/// If the path turns by less than this angle (in radians) between two segments, the moved segments
/// are joined in the middle between their ends. They are nearly parallel, so rounding errors would
/// decide where they cross.
constexpr double smooth_turn = 1e-5;

/// Returns a segment moved sideways; to the left if the distance is positive. An arc that shrinks
/// beyond its centre gets a negative radius.
PathSeg beside(PathSeg segment, double distance) {
    if (segment.arc) {
        segment.r -= segment.sweep < 0 ? -distance : distance;
        return segment;
    }
    const P aside = left_of(segment.b - segment.a) * (distance / segment.length());
    return PathSeg::line(segment.a + aside, segment.b + aside);
}

std::vector<P> line_meets_circle(const PathSeg& line, const PathSeg& arc) {
    std::vector<P> points;
    for (const double t : geom::line_circle_params(line.a, line.b, arc.c, arc.r)) {
        points.push_back(line.at(t));
    }
    return points;
}

/// Returns the points where two segments cross if both are extended beyond their ends.
std::vector<P> crossings(const PathSeg& s1, const PathSeg& s2) {
    if ((s1.arc && !(s1.r > 0)) || (s2.arc && !(s2.r > 0))) return {};
    if (s1.arc && s2.arc) return geom::circle_circle_points(s1.c, s1.r, s2.c, s2.r);
    if (s1.arc) return line_meets_circle(s2, s1);
    if (s2.arc) return line_meets_circle(s1, s2);
    const auto point = geom::crossing({s1.a, s1.b}, {s2.a, s2.b});
    return point ? std::vector{*point} : std::vector<P>();
}

/// The corner between two neighbouring segments that were moved sideways.
struct Joint {
    double turn = 0;  // angle of the corner; above 0 if the path turns towards its offset copy
    std::optional<P> place;  // where the moved segments meet
};

/// Finds where two neighbouring segments meet after they were moved sideways. On the outside of a
/// corner, both segments are lengthened until they meet. The result has no `place` if they never
/// meet, or if the path turns at the corner by more than the angle `sharpest`. In both cases, the
/// offset copy leads around the outside of the corner in an arc.
Joint joint(const PathSeg& before, const PathSeg& after, double distance, double sharpest) {
    const P way = heading(before, 1), next_way = heading(after, 0);
    const double side = std::copysign(1, distance);
    Joint found{side * std::atan2(cross(way, next_way), dot(way, next_way))};
    const PathSeg moved = beside(before, distance), next = beside(after, distance);
    const P end = moved.last(), start = next.first();
    const double gap = quv::distance(end, start);
    if (gap < 1e-9) {
        found.place = end;
    } else if (gap < smooth_turn * std::abs(distance)) {
        found.place = midpoint(end, start);
    } else if (found.turn >= -sharpest) {
        double shortest = std::numeric_limits<double>::infinity();
        for (const P p : crossings(moved, next)) {
            const double detour = quv::distance(p, end) + quv::distance(p, start);
            if (detour >= shortest) continue;
            shortest = detour;
            found.place = p;
        }
    }
    return found;
}

/// Cuts or lengthens the segment `moved`, which was moved sideways before, so that it runs from a
/// to b. The result may run backwards, against the direction of the path.
PathSeg between(const PathSeg& moved, P a, P b) {
    if (!moved.arc) return PathSeg::line(a, b);
    if (!(moved.r > 0)) return PathSeg::around(moved.c, -moved.r, moved.start + pi, moved.sweep);
    // Returns the direction from the arc's centre to `place`. Of all angles for this direction,
    // which differ by full turns, returns the one nearest to `angle`.
    const auto near = [&](P place, double angle) {
        return angle + std::remainder(direction(place - moved.c) - angle, 2 * pi);
    };
    const double start = near(a, moved.start), end = near(b, moved.start + moved.sweep);
    return PathSeg::around(moved.c, moved.r, start, end - start);
}

bool runs_forwards(const PathSeg& side, const PathSeg& moved) {
    if (!moved.arc) return dot(side.b - side.a, moved.b - moved.a) > 0;
    const double sweep = moved.sweep < 0 ? -side.sweep : side.sweep;
    return moved.r > 0 && sweep > 0 && sweep < 2 * pi + 1e-9 &&
           std::abs(side.sweep - moved.sweep) <= pi;
}

struct Copy {
    Path path;
    bool whole = true;  // no segment runs backwards, and all neighbours meet
};

Copy moved_sides(const Path& path, double distance, double sharpest) {
    const std::size_t n = path.segs.size();
    std::vector<PathSeg> moved;
    for (const PathSeg& segment : path.segs) moved.push_back(beside(segment, distance));
    std::vector<Joint> joints(n);  // `joints[i]` is the corner before segment i
    for (std::size_t i = path.closed ? 0 : 1; i < n; ++i)
        joints[i] = joint(path.segs[(i + n - 1) % n], path.segs[i], distance, sharpest);

    const auto side = [&](std::size_t i) {
        return between(moved[i], joints[i].place.value_or(moved[i].first()),
                       joints[(i + 1) % n].place.value_or(moved[i].last()));
    };
    Copy copy{{{}, path.closed}};
    for (std::size_t i = 0; i < n; ++i) {
        if (runs_forwards(side(i), moved[i])) continue;
        copy.whole = false;
        // The offset copy of this segment is so short that it would run backwards after it was cut
        // at both ends. Copies are cut only at inner corners, so this copy isn't joined to its
        // neighbours there.
        for (Joint* end : {&joints[i], &joints[(i + 1) % n]}) {
            if (end->turn > 0) end->place.reset();
        }
    }
    for (std::size_t i = 0; i < n; ++i) {
        copy.path.segs.push_back(side(i));
        const std::size_t next = (i + 1) % n;
        if (joints[next].place || (next == 0 && !path.closed)) continue;
        copy.whole = false;
        const P corner = path.segs[i].last(), end = moved[i].last();
        copy.path.segs.push_back(
            joints[next].turn > 0
                ? PathSeg::line(end, moved[next].first())
                : PathSeg::around(corner, std::abs(distance), direction(end - corner),
                                  std::copysign(joints[next].turn, -distance)));
    }
    std::erase_if(copy.path.segs, [](const PathSeg& s) { return !(s.length() > 1e-10); });
    return copy;
}

}  // namespace

std::optional<Path> offset(const Path& path, double distance) {
    const Copy sharp = moved_sides(path, distance, pi);
    // The offset copy of an open path is returned even if it comes near to other parts of the path.
    if (sharp.whole && !path.closed) return sharp.path;
    // If a path crosses or touches itself, its offset copy always comes too close to the path near
    // that place. The function `parts_with_room` would remove this part of the copy, so it isn't
    // called for such a path. The copy is returned as it is, or not at all if its segments don't
    // fit together.
    if (!is_simple(path)) return sharp.whole ? std::optional(sharp.path) : std::nullopt;
    auto copy = parts_with_room(sharp.path, path, std::abs(distance));
    for (const double sharpest : {pi / 6, 0.0}) {
        if (copy) break;
        copy =
            parts_with_room(moved_sides(path, distance, sharpest).path, path, std::abs(distance));
    }
    return copy;
}

}  // namespace quv::path
