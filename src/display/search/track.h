#pragma once

#include <functional>
#include <vector>

#include "display/search/nearby_lines.h"
#include "display/search/rolling_disc.h"

namespace quv::hatch {

/// The path of a disc that rolls along lines until it is back where it began.
struct Track {
    /// Whether the lines enclose the disc. False if the path leads around an island, or if the
    /// search took too long.
    bool closed = false;
    /// The movements of the disc: counter-clockwise inside an enclosed area, clockwise around an
    /// island. The last one leads to the first.
    std::vector<Stretch> stretches;
    double radius = 0;  // radius of the disc
    P start;  // where the disc's centre can begin: from there it slides straight to the lines
};

/// Rolls a disc from a contact until it is back there, and returns its path. `ends` is asked about
/// each movement. If it returns true, the result is empty.
Track roll_around(const RollingDisc& disc, Touch touch,
                  const std::function<bool(const Stretch&)>& ends = {});
/// Returns the path around the area in which the origin lies. If the disc has no room at the
/// origin, it begins beside it, or is smaller.
Track track_around_origin(NearbyLines& lines, double radius);
/// Finds the path of a disc again after `lines` has got shorter chords for its curves.
Track track_again(const Track& track, NearbyLines& lines);

}  // namespace quv::hatch
