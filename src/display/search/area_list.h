#pragma once

#include <span>
#include <vector>

#include "display/search/boundary.h"

// Adds areas and outlines to the loops of a hatch. A hatch fills each place that lies inside an odd
// number of its loops (the even-odd rule). So if the same loop were added twice, its area would be
// empty.
namespace quv::hatch {

/// Whether a picked area is already one of the areas that a hatch with these loops fills.
bool is_included(std::span<const Loop> loops, const Boundary& area);

/// Adds a picked area to the loops of a hatch. If parts of the area are already hatched, they stay
/// hatched. If the whole area lies inside a larger hatched area, it becomes a hole in the hatch
/// instead.
void add_area(std::vector<Loop>& loops, const Boundary& area);

/// Adds the outlines of objects or of picked areas to the loops of a hatch. Leaves out outlines
/// that the hatch already has. Two outlines count as the same if they are at most `tolerance`
/// apart.
void add_outlines(std::vector<Loop>& loops, std::span<const Loop> outlines, double tolerance = 0);

}  // namespace quv::hatch
