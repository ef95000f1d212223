#pragma once

#include <vector>

#include "display/search/lines.h"

namespace quv::hatch {

/// A place where a disc of this radius has room between the lines.
struct Room {
    P center;
    double radius = 0;
};

/// Returns places from which a disc can begin to roll around the area at the origin. If a line is
/// too near to the origin, the disc begins somewhere near the origin where it has room. If there is
/// no such place, a smaller disc begins at the origin. If the origin lies on a line, returns a
/// place on each side of the line.
std::vector<Room> rooms_at_origin(Lines& lines, double radius);

}  // namespace quv::hatch
