#pragma once

#include <span>
#include <vector>

#include "display/search/boundary.h"

// Adds areas and outlines to the loops of a hatch. By the even-odd rule, a hatch fills each place
// that lies inside an odd number of its loops. So a loop that was added twice would fill nothing.
namespace quv::hatch {

/// Whether a picked area is already one of the areas that a hatch with these loops fills.
bool is_included(std::span<const Loop> loops, const Boundary& area);

/// Adds a picked area to the loops of a hatch. Parts of the area may be hatched already. If the
/// area lies inside a larger one that is hatched, it becomes a hole in that instead.
void add_area(std::vector<Loop>& loops, const Boundary& area);

/// Adds the outlines of objects or of picked areas to the loops of a hatch. Leaves out those that
/// it has already. Two outlines count as the same if they are at most `tolerance` apart.
void add_outlines(std::vector<Loop>& loops, std::span<const Loop> outlines, double tolerance = 0);

}  // namespace quv::hatch
