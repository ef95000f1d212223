#pragma once

#include "display/search/area_search.h"

namespace quv::hatch {

/// What counts as an island in an area: closed objects, or texts as well.
enum class Islands : std::uint8_t { Objects, ObjectsAndTexts };

struct Boundary {
    std::vector<Loop> loops;  // around the area, then around each island
    P point;                  // where it was picked
    double tolerance = 0;     // within which its lines meet
    std::optional<EntityIndex> cover;
};
/// What a hatch needs to fill the area around a point.
Result<Boundary> boundary_at_point(const Sight& sight, P point, Islands islands);

}  // namespace quv::hatch
