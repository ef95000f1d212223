#pragma once

#include "display/search/area_search.h"

namespace quv::hatch {

struct Boundary {
    std::vector<Loop> loops;  // around the area, then around each island
    P point;                  // where it was picked
    double tolerance = 0;     // within which its lines meet
};
/// The area around a point. Closed objects are its islands, and texts where it is hatched.
Result<Boundary> boundary_at_point(const SearchContext& context, P point, For use);

}  // namespace quv::hatch
