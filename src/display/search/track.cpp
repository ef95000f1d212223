#include "display/search/track.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "display/search/disc_places.h"

namespace quv::hatch {
namespace {

/// Returns how far the direction in which a disc rolls has turned when the disc is back where it
/// began. This is one full turn to the left if the disc has gone around the inside of an area. It
/// is a full turn to the right, as a negative angle, if the disc has gone around an island.
double turned_left(std::span<const Movement> movements) {
    double total = 0;
    for (std::size_t i = 0; i < movements.size(); ++i) {
        const P from = movements[i].to.to_center,
                to = movements[(i + 1) % movements.size()].from.to_center;
        const double turn = std::atan2(cross(from, to), dot(from, to));
        // Where the disc touches the next line, its path bends to the left. A small angle to the
        // right can only be a rounding error.
        constexpr double rounding = 0.01;
        total += (turn < -rounding ? turn + 2 * pi : turn) - movements[i].turned;
    }
    return total;
}

/// Returns the greatest distance from `start` at which a disc crosses a ray. `track` is the path of
/// the disc. The ray begins at `start` and has the direction `ray`. Returns 0 if the centre of the
/// disc never crosses the ray.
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

/// Returns the direction of the shortest way from the origin out of a box. The direction is turned
/// by less than a degree, so that hardly any line is parallel to it.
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
        // The disc has only rolled around an island, a group of lines inside the area. So it slides
        // on from the other side of the island, in the same direction, to the next line.
        gone = std::max(farthest_on(center, ray, track), gone + disc.radius() * 1e-3);
    }
}

}  // namespace

Track roll_around(const RollingDisc& disc, Touch touch,
                  const std::function<bool(const Movement&)>& ends) {
    const double near = disc.radius() * 1e-3;
    Track track{false, {}, disc.radius()};
    std::vector<Movement>& movements = track.movements;
    Touch middle;  // the middle of the first movement: the closed path begins and ends here
    while (!disc.exhausted()) {
        const Movement next = disc.roll(touch);
        if (ends && ends(next)) return {};
        if (movements.empty()) {
            // Skips very short movements at the beginning of the path. The path is complete when
            // the disc passes its beginning again. But where several lines meet, the disc may roll
            // slightly differently the second time. Then it would miss the beginning if that lay in
            // such a short movement.
            constexpr double least_turn = 0.01;
            const double way = distance(next.from.at, next.to.at);
            if (next.turned < least_turn && way < 4 * near) continue;
            middle = next.middle();
        } else if (next.passes(middle, near)) {
            // The path begins and ends in the middle of the disc's first movement, and the disc is
            // back there now. So the second half of this movement begins the path, and the first
            // half ends it. Each half keeps the line that the disc touched: if several lines lie on
            // each other, the disc may now touch another one than at the beginning.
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
