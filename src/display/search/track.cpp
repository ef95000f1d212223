#include "display/search/track.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

#include "display/search/room.h"

namespace quv::hatch {
namespace {

/// Returns the angle by which a disc has turned when it is back where it began. The angle is
/// positive if the disc has gone counter-clockwise around the inside of an area. It is negative
/// after a path around an island.
double turned_left(std::span<const Stretch> stretches) {
    double total = 0;
    for (std::size_t i = 0; i < stretches.size(); ++i) {
        const P from = stretches[i].to.free, to = stretches[(i + 1) % stretches.size()].from.free;
        const double turn = std::atan2(cross(from, to), dot(from, to));
        // Where one stretch leads to the next, the disc turns to the left. A small angle to the
        // right can only be a rounding error.
        constexpr double rounding = 0.01;
        total += (turn < -rounding ? turn + 2 * pi : turn) - stretches[i].turned;
    }
    return total;
}

/// Returns the greatest distance from `start` at which the centre of the disc has crossed a ray.
/// Returns 0 if it never has.
double farthest_on(P start, P ray, const Track& track) {
    double farthest = 0;
    for (const Stretch& stretch : track.stretches) {
        const P about = stretch.from.at - start;
        if (stretch.turned == 0) {
            const P from = about + stretch.from.free * track.radius;
            const P way = stretch.to.at - stretch.from.at;
            const double before = cross(ray, from), after = cross(ray, from + way);
            if ((before > 0) == (after > 0)) continue;
            farthest = std::max(farthest, dot(ray, from + way * (before / (before - after))));
            continue;
        }
        const double aside = cross(ray, about) / track.radius;
        if (std::abs(aside) >= 1) continue;
        for (const double along : {-1.0, 1.0}) {
            const P free = ray * (along * std::sqrt(1 - aside * aside)) - left_of(ray) * aside;
            if (stretch.passes({{}, stretch.from.at, free}, 0))
                farthest = std::max(farthest, dot(ray, about + free * track.radius));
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

/// Slides the disc in one direction to the nearest line, and returns its path along the lines
/// there. If the path only leads around an island, slides the disc on from behind the island, and
/// tries again.
Track track_from(P center, const RollingDisc& disc, const BBox& all) {
    const P ray = way_out(all);
    const double end = distance(all.min, all.max);
    for (double gone = 0;;) {
        const P start = center + ray * gone;
        const auto touch = disc.slide(start, ray, end - gone);
        if (!touch) return {};
        Track track = roll_around(disc, *touch);
        track.start = midpoint(start, touch->at + touch->free * disc.radius());
        if (track.closed || disc.exhausted()) return track;
        // The path leads around an island. The disc must slide on from the far side of the island.
        gone = std::max(farthest_on(center, ray, track), gone + disc.radius() * 1e-3);
    }
}

}  // namespace

Track roll_around(const RollingDisc& disc, Touch touch,
                  const std::function<bool(const Stretch&)>& ends) {
    const double near = disc.radius() * 1e-3;
    Track track{false, {}, disc.radius()};
    std::vector<Stretch>& stretches = track.stretches;
    Touch middle;  // middle of the first stretch, where the path begins and ends
    while (!disc.exhausted()) {
        const Stretch next = disc.roll(touch);
        if (ends && ends(next)) return {};
        if (stretches.empty()) {
            // Skips very short stretches at the beginning. Where several lines meet, the disc may
            // take a slightly different path when it comes back, and would miss the beginning.
            constexpr double least_turn = 0.01;
            const double way = distance(next.from.at, next.to.at);
            if (next.turned < least_turn && way < 4 * near) continue;
            middle = next.middle();
        } else if (next.passes(middle, near)) {
            // The disc is back in the middle of the first stretch. If several lines lie on each
            // other, it may now touch another line than at first. So the stretch is divided there,
            // and each half keeps its own line.
            stretches.push_back(next.parted_at(middle).first);
            stretches.front() = stretches.front().parted_at(middle).second;
            track.closed = turned_left(stretches) > 0;
            return track;
        }
        stretches.push_back(next);
    }
    return track;
}

Track track_around_origin(NearbyLines& lines, double radius) {
    Track track;
    for (const Room& room : rooms_at_origin(lines, radius)) {
        track = track_from(room.center, RollingDisc(lines, room.radius), lines.extents());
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
