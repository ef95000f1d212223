#include "display/search/disc_places.h"

#include <algorithm>
#include <span>

#include "display/search/rolling_disc.h"
#include "model/geometry/geom.h"

namespace quv::hatch {
namespace {

/// Returns the point on the lines that is nearest to `point`. If no line is nearer than `far`,
/// returns any point at the distance `far`.
P nearest_on(std::span<const Segment> lines, P point, double far) {
    P nearest = point + P{far, 0};
    for (const Segment& line : lines) {
        const P on_line = geom::nearest_on_segment(point, line.a, line.b);
        if (distance(point, on_line) < distance(point, nearest)) nearest = on_line;
    }
    return nearest;
}

/// Whether no line runs between the origin, which is the picked point, and `place`. Ignores a line
/// if the point where it crosses the way from the origin to `place` is less than `near` away from
/// the origin.
bool is_in_sight(P place, std::span<const Segment> lines, double near) {
    return std::ranges::none_of(lines, [&](const Segment& line) {
        const P way = line.b - line.a;
        const double turn = cross(place, way);
        const double share = cross(line.a, way) / turn, along = cross(line.a, place) / turn;
        return share * length(place) > near && share < 1 && along >= 0 && along <= 1;
    });
}

/// Returns the directions from the origin that lie exactly in the middle between neighbouring
/// lines. Only lines that pass the origin at a distance of at most `near` count.
std::vector<P> ways_between(std::span<const Segment> lines, double near) {
    std::vector<double> directions;
    for (const Segment& line : lines) {
        if (geom::distance_to_segment({}, line.a, line.b) > near) continue;
        for (const P end : {line.a, line.b}) {
            if (length(end) > near) directions.push_back(full_turn_remainder(direction(end)));
        }
    }
    std::ranges::sort(directions);
    std::vector<P> ways;
    for (std::size_t i = 0; i < directions.size(); ++i) {
        const bool is_last = i + 1 == directions.size();
        const double next = is_last ? directions[0] + 2 * pi : directions[i + 1];
        if (next - directions[i] > 1e-6) ways.push_back(at_angle((directions[i] + next) / 2));
    }
    return ways;
}

/// Finds a place near `place` where a disc of this radius has room between the lines. If there is
/// none, returns `place` itself and the radius of a smaller disc that has room there. `wall` is the
/// point of the lines that is nearest to `place`.
DiscPlace wider_place(Lines& lines, P place, P wall, double radius) {
    constexpr int most_steps = 100;
    constexpr double near = 20;  // how far from `place` to search, in radii of the disc
    const double away = distance(place, wall);
    const RollingDisc disc(lines, radius), smaller(lines, 0.9 * away);
    auto touch = smaller.slide(place, (wall - place) * (1 / away), away);
    for (int i = 0; touch && i < most_steps; ++i) {
        const Movement movement = smaller.roll(*touch);
        if (const auto center = disc.place_beside(movement)) return {*center, radius};
        if (distance(touch->at, place) > near * radius) break;
    }
    return {place, smaller.radius()};
}

}  // namespace

std::vector<DiscPlace> disc_places_at_origin(Lines& lines, double radius) {
    if (RollingDisc(lines, radius).fits({})) return {{{}, radius}};
    Patch near;
    lines.move(near, {}, 3 * radius);
    const P wall = nearest_on(near.lines, {}, radius);
    const double on_line = 1e-2 * radius;  // a point so near to a line counts as lying on it
    if (length(wall) > on_line) return {wider_place(lines, {}, wall, radius)};

    std::vector<DiscPlace> found;
    for (const P way : ways_between(near.lines, on_line)) {
        for (double away = radius; away > 2 * on_line; away /= 4) {
            const P place = way * away, beside = nearest_on(near.lines, place, radius);
            if (!is_in_sight(place, near.lines, on_line) || distance(place, beside) <= on_line)
                continue;
            found.push_back(wider_place(lines, place, beside, radius));
            break;
        }
    }
    return found;
}

}  // namespace quv::hatch
