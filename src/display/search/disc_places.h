#pragma once

#include <vector>

#include "display/search/lines.h"

namespace quv::hatch {

/// The centre and the radius of a disc that touches no line of the drawing. From this place, the
/// disc can begin to roll along the lines that enclose an area (rolling_disc.h).
struct DiscPlace {
    P center;
    double radius = 0;
};

/// Returns places from which a disc can begin to roll around the area that contains the origin, the
/// point that the user picked. If a line is too near to the origin, the disc begins somewhere near
/// the origin where it has room. If there is no such place, a smaller disc begins at the origin. If
/// the origin lies on a line, returns a place on each side of the line.
std::vector<DiscPlace> disc_places_at_origin(Lines& lines, double radius);

}  // namespace quv::hatch
