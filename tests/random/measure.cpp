/*
 * Measures lengths, distances and crossings of lines and arcs. For crossings, pairs that are far
 * apart are dropped first. Then one segment is searched for places where it changes to the other
 * side of the other one's endless course, and only places on the other segment itself, away from
 * all ends, are kept. The functions share no state.
 */
#include "measure.h"

#include <algorithm>
#include <limits>

namespace quv::random_edits {
namespace {

double distance_to(const PathSeg& segment, P point) {
    const double to_ends =
        std::min(distance(point, segment.first()), distance(point, segment.last()));
    if (segment.arc) {
        // Measures the angle from the start of the arc in the direction of its sweep. With start 0
        // and sweep -90°, a point at -30° has the turn -30°, so `way` is 30° and the point lies
        // beside the arc.
        const double turn = direction(point - segment.c) - segment.start;
        const double way = full_turn_remainder(segment.sweep < 0 ? -turn : turn);
        if (way > std::abs(segment.sweep)) return to_ends;
        return std::min(to_ends, std::abs(distance(point, segment.c) - segment.r));
    }
    const double length = distance(segment.a, segment.b);
    // Without a length there is no direction, and the division below would fail.
    if (length == 0) return to_ends;
    const P along = (segment.b - segment.a) * (1 / length);
    const double way = dot(point - segment.a, along);
    if (way < 0 || way > length) return to_ends;
    return std::abs(cross(point - segment.a, along));
}

/// Returns the distance of a point from the endless line or the full circle on which a segment
/// lies. The sign tells on which side the point is.
double side(const PathSeg& course, P point) {
    // Positive outside the circle and negative inside. For a line, the ends must differ.
    if (course.arc) return distance(point, course.c) - course.r;
    return cross(course.b - course.a, point - course.a) / distance(course.a, course.b);
}

/// Whether two segments are certainly too far apart to meet.
bool apart(const PathSeg& one, const PathSeg& other) {
    // Compares circles around the segments, for an arc its full circle. The extra 1 leaves room
    // for margins up to that size.
    const auto middle = [](const PathSeg& s) { return s.arc ? s.c : midpoint(s.a, s.b); };
    const auto reach = [](const PathSeg& s) { return s.arc ? s.r : distance(s.a, s.b) / 2; };
    return distance(middle(one), middle(other)) > reach(one) + reach(other) + 1;
}

/// Returns the points where the segment `segment` crosses the endless line or full circle that
/// contains the segment `course`.
std::vector<P> changes_of_side(const PathSeg& segment, const PathSeg& course, double margin) {
    // Two straight lines cross at most once, so their ends suffice. Along arcs, two crossings
    // within one step cancel out and go unnoticed.
    const int steps = segment.arc || course.arc ? 64 : 1;
    std::vector<P> places;
    double from = 0, before = side(course, segment.at(0));
    for (int i = 1; i <= steps; ++i) {
        const double to = static_cast<double>(i) / steps, now = side(course, segment.at(to));
        // `from` and `before` stay at the last clear place. With the margin 0.1, the values 0.5,
        // 0, -0.5 still give a crossing, but 0.5, 0, 0.5 is only a touch.
        if (std::abs(now) <= margin) continue;  // too close to `course` to tell the side
        if (std::abs(before) > margin && before * now < 0) {
            // `low` stays on the old side, `high` on the new one.
            double low = from, high = to;
            for (int halving = 0; halving < 60; ++halving) {
                const double middle = (low + high) / 2;
                (side(course, segment.at(middle)) * before > 0 ? low : high) = middle;
            }
            places.push_back(segment.at(low));
        }
        from = to;
        before = now;
    }
    return places;
}

}  // namespace

double length_of(const Segments& segments) {
    double total = 0;
    for (const PathSeg& s : segments) total += s.arc ? s.r * std::abs(s.sweep) : distance(s.a, s.b);
    return total;
}

double distance_to(const Segments& segments, P point) {
    // Without segments the result is infinite, so no point counts as near.
    double nearest = std::numeric_limits<double>::infinity();
    for (const PathSeg& segment : segments)
        nearest = std::min(nearest, distance_to(segment, point));
    return nearest;
}

std::vector<P> points_on(const Segments& segments) {
    std::vector<P> points;
    for (const PathSeg& segment : segments) {
        for (int i = 0; i <= 8; ++i) points.push_back(segment.at(i / 8.0));
    }
    return points;
}

std::vector<P> crossings(const Segments& segments, const Segments& others, double margin) {
    std::vector<P> found;
    for (const PathSeg& segment : segments) {
        for (const PathSeg& other : others) {
            if (apart(segment, other)) continue;
            for (const P place : changes_of_side(segment, other, margin)) {
                const auto is_near = [&](P end) { return distance(place, end) <= margin; };
                // Leaves out the corners where neighbours in one outline meet. Thus an outline can
                // be compared with itself.
                const bool ends = is_near(other.first()) || is_near(other.last()) ||
                                  is_near(segment.first()) || is_near(segment.last());
                if (!ends && distance_to(other, place) <= margin) found.push_back(place);
            }
        }
    }
    return found;
}

}  // namespace quv::random_edits
