#pragma once

#include "display/hatch/hatch.h"
#include "display/search/track.h"

namespace quv::hatch {

/// Returns the outline of the area in which a disc has rolled around, counter-clockwise. Corners
/// that are too narrow for the disc belong to the area. Narrow passages don't, if they lead to
/// other places where the disc has room. Lines whose ends are at most `gap` apart meet. The outline
/// is at most `error` away from the lines.
Loop area_within(const Track& track, Lines& lines, double gap, double error);

/// Returns the corners of the lines along which a disc has rolled, in the order of its path. The
/// disc must be so small that the lines of each corner meet.
Loop corners_of(const Track& track);

}  // namespace quv::hatch
