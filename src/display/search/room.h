#pragma once

#include <vector>

#include "display/search/lines.h"

namespace quv::hatch {

/// A place where a disc of this radius fits between the lines.
struct Room {
    P center;
    double radius = 0;
};

/// Returns places from which a disc can begin to roll around the area at the origin. If a line is
/// too near, the disc begins beside the origin. If there is no room nearby either, it is smaller.
/// If the origin lies on a line, there is a place on each side.
std::vector<Room> rooms_at_origin(Lines& lines, double radius);

}  // namespace quv::hatch
