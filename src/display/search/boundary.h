#pragma once

#include "display/search/area_search.h"

namespace quv::hatch {

struct Boundary {
    std::vector<Loop> loops;  // the outline of the area, then the outlines of its islands
    P point;                  // the point that the user picked
    double tolerance = 0;     // widest gap between lines that counts as closed
};
/// Returns the boundary of the area around a point. Closed objects inside the area are islands. If
/// the area is searched for a hatch, texts are islands, too.
Result<Boundary> boundary_at_point(const SearchContext& context, P point, AreaUse use);

}  // namespace quv::hatch
