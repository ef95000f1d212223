#include "display/search/track.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "display/search/disc_places.h"

namespace quv::hatch {
namespace {

/// Returns the angle by which a rolling disc has turned to the left, in total, on a path that leads
/// back to its beginning. `movements` is this path. The result is 360 degrees (in radians) if the
/// disc has rolled along the inside of an area, and -360 degrees if it has rolled around an island.
double turned_left(std::span<const Movement> movements) {
    double total = 0;
    for (std::size_t i = 0; i < movements.size(); ++i) {
        const P from = movements[i].to.to_center,
                to = movements[(i + 1) % movements.size()].from.to_center;
        const double turn = std::atan2(cross(from, to), dot(from, to));
        // Where the rolling disc comes to the next line, it turns to the left to follow this line.
        // A small angle to the right can only be a rounding error.
        constexpr double rounding = 0.01;
        total += (turn < -rounding ? turn + 2 * pi : turn) - movements[i].turned;
    }
    return total;
}

/// Returns the greatest distance from `start` at which the centre of a rolling disc crosses a ray.
/// `track` is the path of the disc. The ray begins at `start` and has the direction `ray`. Returns
/// 0 if the centre never crosses the ray.
double farthest_on(P start, P ray, const Track& track) {
    double farthest = 0;
    for (const Movement& movement : track.movements) {
        const P about = movement.from.at - start;
        if (movement.turned == 0) {
            const P from = about + movement.from.to_center * track.radius;
            const P way = movement.to.at - movement.from.at;
            const double before = cross(ray, from), after = cross(ray, from + way);
            if ((before > 0) == (after > 0)) continue;
            farthest = std::max(farthest, dot(ray, from + way * (before / (before - after))));
            continue;
        }
        const double aside = cross(ray, about) / track.radius;
        if (std::abs(aside) >= 1) continue;
        for (const double along : {-1.0, 1.0}) {
            const P to_center = ray * (along * std::sqrt(1 - aside * aside)) - left_of(ray) * aside;
            if (movement.passes({{}, movement.from.at, to_center}, 0))
                farthest = std::max(farthest, dot(ray, about + to_center * track.radius));
        }
    }
    return farthest;
}

/// Returns the direction in which the way from the origin out of the box is shortest. The direction
/// is turned by less than a degree, so that hardly any line is parallel to it.
P way_out(const BBox& box) {
    const double ways[]{box.max.x, box.max.y, -box.min.x, -box.min.y};
    const auto side = std::ranges::min_element(ways) - std::begin(ways);
    return at_angle(0.0123456789 + static_cast<double>(side) * pi / 2);
}

/// Slides the disc from `center` in one direction until it touches a line. From there, rolls it
/// along the lines until it is back at its first contact, and returns this path. If the path only
/// leads around an island (a group of lines inside the area), slides the disc on from behind the
/// island, and tries again.
Track track_from(P center, const RollingDisc& disc, const BBox& all) {
    const P ray = way_out(all);
    const double end = distance(all.min, all.max);
    for (double gone = 0;;) {
        const P start = center + ray * gone;
        const auto touch = disc.slide(start, ray, end - gone);
        if (!touch) return {};
        Track track = roll_around(disc, *touch);
        track.start = midpoint(start, touch->at + touch->to_center * disc.radius());
        if (track.closed || disc.exhausted()) return track;
        // The disc has only rolled around an island, a group of lines inside the area. So the disc
        // goes to the far side of the island, and slides on from there in the direction `ray`,
        // until it touches the next line.
        gone = std::max(farthest_on(center, ray, track), gone + disc.radius() * 1e-3);
    }
}

}  // namespace

Track roll_around(const RollingDisc& disc, Touch touch,
                  const std::function<bool(const Movement&)>& ends) {
    const double near = disc.radius() * 1e-3;
    Track track{false, {}, disc.radius()};
    std::vector<Movement>& movements = track.movements;
    // The middle of the disc's first movement. The path is complete when the disc is back here.
    Touch middle;
    while (!disc.exhausted()) {
        const Movement next = disc.roll(touch);
        if (ends && ends(next)) return {};
        if (movements.empty()) {
            // Lets the path begin with a movement that isn't very short. The path of the rolling
            // disc ends when the disc repeats the first movement. But where several lines meet, the
            // disc may roll slightly differently the second time, and leave out a very short
            // movement. If the path had begun with it, the end would never be noticed.
            constexpr double least_turn = 0.01;
            const double way = distance(next.from.at, next.to.at);
            if (next.turned < least_turn && way < 4 * near) continue;
            middle = next.middle();
        } else if (next.passes(middle, near)) {
            // The disc is back in the middle of its first movement, so it has gone once around. The
            // path now begins and ends at this point.
            movements.push_back(next.parted_at(middle).first);
            movements.front() = movements.front().parted_at(middle).second;
            track.closed = turned_left(movements) > 0;
            return track;
        }
        movements.push_back(next);
    }
    return track;
}

Track track_around_origin(NearbyLines& lines, double radius) {
    Track track;
    for (const DiscPlace& place : disc_places_at_origin(lines, radius)) {
        track = track_from(place.center, RollingDisc(lines, place.radius), lines.extents());
        if (track.closed || lines.exhausted()) break;
    }
    return track;
}

Track track_again(const Track& track, NearbyLines& lines) {
    const RollingDisc disc(lines, track.radius);
    if (!disc.fits(track.start)) return track_around_origin(lines, track.radius);
    return track_from(track.start, disc, lines.extents());
}

}  // namespace quv::hatch
