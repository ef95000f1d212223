#pragma once

#include <vector>

#include "display/search/lines.h"

namespace quv::hatch {

/// A place where a disc fits.
struct Room {
    P center;
    double radius = 0;
};

/// Where a disc may begin to look for the area around the origin. Beside a wall or in a corner it
/// begins as near as it can; where there is no room around, it is smaller. A point on a line has
/// several places around it.
std::vector<Room> rooms_at_origin(Lines& lines, double radius);

}  // namespace quv::hatch
