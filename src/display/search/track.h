#pragma once

#include <functional>
#include <vector>

#include "display/search/nearby_lines.h"
#include "display/search/rolling_disc.h"

namespace quv::hatch {

/// The path of a disc that rolls along lines until it is back where it began.
struct Track {
    /// Whether the lines enclose an area. To find out, a disc rolls along the lines. False if the
    /// disc has rolled around an island, which is a group of lines inside the area. Also false if
    /// the search took too long.
    bool closed = false;
    /// The successive movements of the disc that rolls along the lines. They run counter-clockwise
    /// inside an enclosed area, and clockwise around an island. The last movement ends where the
    /// first one begins.
    std::vector<Movement> movements;
    double radius = 0;  // radius of the rolling disc
    P start;            // where the centre of the disc can begin, before the disc slides to a line
};

/// Rolls a disc along the lines, from a contact until it is back at this contact, and returns its
/// path. Calls `ends` for each movement. If `ends` returns true, stops and returns an empty path.
Track roll_around(const RollingDisc& disc, Touch touch,
                  const std::function<bool(const Movement&)>& ends = {});
/// Rolls a disc along the lines around the area in which the origin lies, and returns its path. The
/// disc stays inside the area. If it doesn't fit at the origin, it begins beside the origin, or a
/// smaller disc is used.
Track track_around_origin(NearbyLines& lines, double radius);
/// Rolls a disc around the same area again, after the curves in `lines` have got finer chords, and
/// returns the new path. `track` is the path along the coarser chords.
Track track_again(const Track& track, NearbyLines& lines);

}  // namespace quv::hatch
