#include "measure.h"

#include <algorithm>
#include <limits>

namespace quv::random_edits {
namespace {

double distance_to(const PathSeg& stroke, P point) {
    const double to_ends =
        std::min(distance(point, stroke.first()), distance(point, stroke.last()));
    if (stroke.arc) {
        const double turn = direction(point - stroke.c) - stroke.start;
        const double way = full_turn_remainder(stroke.sweep < 0 ? -turn : turn);
        if (way > std::abs(stroke.sweep)) return to_ends;
        return std::min(to_ends, std::abs(distance(point, stroke.c) - stroke.r));
    }
    const double length = distance(stroke.a, stroke.b);
    if (length == 0) return to_ends;
    const P along = (stroke.b - stroke.a) * (1 / length);
    const double way = dot(point - stroke.a, along);
    if (way < 0 || way > length) return to_ends;
    return std::abs(cross(point - stroke.a, along));
}

/// Returns the distance of a point from the endless line or the full circle on which a segment
/// lies. The sign tells on which side the point is.
double side(const PathSeg& course, P point) {
    if (course.arc) return distance(point, course.c) - course.r;
    return cross(course.b - course.a, point - course.a) / distance(course.a, course.b);
}

/// Whether two segments are certainly too far apart to meet.
bool apart(const PathSeg& one, const PathSeg& other) {
    const auto middle = [](const PathSeg& s) { return s.arc ? s.c : midpoint(s.a, s.b); };
    const auto reach = [](const PathSeg& s) { return s.arc ? s.r : distance(s.a, s.b) / 2; };
    return distance(middle(one), middle(other)) > reach(one) + reach(other) + 1;
}

/// Returns the points where the segment `stroke` crosses the endless line or full circle that
/// contains the segment `course`.
std::vector<P> changes_of_side(const PathSeg& stroke, const PathSeg& course, double margin) {
    const int steps = stroke.arc || course.arc ? 64 : 1;
    std::vector<P> places;
    double from = 0, before = side(course, stroke.at(0));
    for (int i = 1; i <= steps; ++i) {
        const double to = static_cast<double>(i) / steps, now = side(course, stroke.at(to));
        if (std::abs(now) <= margin) continue;  // too close to `course` to tell the side
        if (std::abs(before) > margin && before * now < 0) {
            double low = from, high = to;
            for (int halving = 0; halving < 60; ++halving) {
                const double middle = (low + high) / 2;
                (side(course, stroke.at(middle)) * before > 0 ? low : high) = middle;
            }
            places.push_back(stroke.at(low));
        }
        from = to;
        before = now;
    }
    return places;
}

}  // namespace

double length_of(const Strokes& strokes) {
    double total = 0;
    for (const PathSeg& s : strokes) total += s.arc ? s.r * std::abs(s.sweep) : distance(s.a, s.b);
    return total;
}

double distance_to(const Strokes& strokes, P point) {
    double nearest = std::numeric_limits<double>::infinity();
    for (const PathSeg& stroke : strokes) nearest = std::min(nearest, distance_to(stroke, point));
    return nearest;
}

std::vector<P> points_on(const Strokes& strokes) {
    std::vector<P> points;
    for (const PathSeg& stroke : strokes) {
        for (int i = 0; i <= 8; ++i) points.push_back(stroke.at(i / 8.0));
    }
    return points;
}

std::vector<P> crossings(const Strokes& strokes, const Strokes& others, double margin) {
    std::vector<P> found;
    for (const PathSeg& stroke : strokes) {
        for (const PathSeg& other : others) {
            if (apart(stroke, other)) continue;
            for (const P place : changes_of_side(stroke, other, margin)) {
                const auto is_near = [&](P end) { return distance(place, end) <= margin; };
                const bool ends = is_near(other.first()) || is_near(other.last()) ||
                                  is_near(stroke.first()) || is_near(stroke.last());
                if (!ends && distance_to(other, place) <= margin) found.push_back(place);
            }
        }
    }
    return found;
}

}  // namespace quv::random_edits
