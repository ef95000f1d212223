#pragma once

#include <functional>
#include <vector>

#include "display/search/nearby_lines.h"
#include "display/search/rolling_disc.h"

namespace quv::hatch {

/// The way of a disc along the lines around the area in which it is.
struct Track {
    bool closed = false;  // else nothing encloses it, or the lines were exhausted
    /// Counter-clockwise around an area, clockwise around what lies in it. The last one leads to
    /// the first.
    std::vector<Stretch> stretches;
    double radius = 0;  // of the disc
    P start;            // of its center, from where nothing else lies in the way
};

/// All the way around what a disc touches, unless it comes to a place where it need not go on.
Track roll_around(const RollingDisc& disc, Touch touch,
                  const std::function<bool(const Stretch&)>& ends = {});
/// Of a disc at the origin. Where it has no room there it is smaller, or somewhat beside.
Track track_around_origin(NearbyLines& lines, double radius);
/// The same one after the lines have become finer.
Track track_again(const Track& track, NearbyLines& lines);

}  // namespace quv::hatch
