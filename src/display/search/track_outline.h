#pragma once

#include "display/hatch/hatch.h"
#include "display/search/track.h"

namespace quv::hatch {

/// Returns the outline of an area, counter-clockwise. `track` is the path of a disc that has rolled
/// around inside this area. The outline includes corners that are too narrow for the disc. It
/// leaves out narrow passages to other places where the disc would have room. Lines count as joined
/// if their ends are at most `gap` apart. The outline is at most `error` away from the lines.
Loop area_within(const Track& track, Lines& lines, double gap, double error);

/// Returns the corners between the lines along which a disc has rolled, in the order of its path.
/// The disc must be very small. A larger disc can roll from one line to the next although the two
/// lines don't meet.
Loop corners_of(const Track& track);

}  // namespace quv::hatch
