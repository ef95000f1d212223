#pragma once

#include "display/hatch/hatch.h"
#include "display/search/rolling_disc.h"

namespace quv::hatch {

/// The way of a disc around the area in which it is.
struct Track {
    enum class End : std::uint8_t { Closed, Open, TooLong };
    End end;
    std::vector<Stretch> stretches;  // each begins where the last one ends, counter-clockwise
    double radius = 0;
    P start;  // a place in its area from where nothing else lies in the way
};

/// Where a disc at the origin can go. Where it has no room it is smaller, or somewhat beside it.
Track track_around_origin(NearbyLines& lines, double radius);
/// The same from the start of another track, after the lines have become finer.
Track track_again(const Track& track, NearbyLines& lines);

/// What bounds the area in which a disc has rolled, with all that belongs to it but is too narrow
/// for the disc; lines end within a smaller gap of each other. A narrow way that leads to another
/// place where the disc has room is closed.
Loop outline_along(const Track& track, NearbyLines& lines, double finest_radius);

}  // namespace quv::hatch
