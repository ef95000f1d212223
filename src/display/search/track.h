#pragma once

#include <functional>
#include <vector>

#include "display/search/nearby_lines.h"
#include "display/search/rolling_disc.h"

namespace quv::hatch {

/// The path of a disc that rolls along lines until it is back where it began.
struct Track {
    /// Whether the lines enclose the disc. False if the disc has rolled around an island, which is
    /// a group of lines inside the area. Also false if the search took too long.
    bool closed = false;
    /// The successive movements of the disc that rolls along the lines. They run counter-clockwise
    /// inside an enclosed area, and clockwise around an island. The last movement ends where the
    /// first one begins.
    std::vector<Stretch> stretches;
    double radius = 0;  // radius of the rolling disc
    P start;            // a free place for the disc's centre, before it slides to the first line
};

/// Rolls a disc along the lines, from a contact until it is back at this contact, and returns its
/// path. Calls `ends` for each movement. If `ends` returns true, stops and returns an empty path.
Track roll_around(const RollingDisc& disc, Touch touch,
                  const std::function<bool(const Stretch&)>& ends = {});
/// Returns the path of a disc around the area in which the origin lies. If the disc doesn't fit at
/// the origin, begins with the disc beside the origin, or with a smaller disc.
Track track_around_origin(NearbyLines& lines, double radius);
/// Calculates the path of a disc again, after the curves in `lines` have got finer chords.
Track track_again(const Track& track, NearbyLines& lines);

}  // namespace quv::hatch
