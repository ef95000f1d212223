#pragma once

#include <vector>

#include "display/search/rolling_disc.h"

namespace quv::hatch {

/// The way of a disc along the lines around the area in which it is.
struct Track {
    bool closed = false;             // else nothing encloses it, or the lines were exhausted
    std::vector<Stretch> stretches;  // counter-clockwise; the last one leads to the first
    double radius = 0;               // of the disc
    P start;                         // of its center, from where nothing else lies in the way
};

/// Of a disc at the origin. Where it has no room there it is smaller, or somewhat beside.
Track track_around_origin(NearbyLines& lines, double radius);
/// The same one after the lines have become finer.
Track track_again(const Track& track, NearbyLines& lines);

}  // namespace quv::hatch
