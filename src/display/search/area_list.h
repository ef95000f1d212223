#pragma once

#include <span>
#include <vector>

#include "display/search/boundary.h"

// Areas that are added to a hatch and taken away again. What a hatch fills follows
// from how its loops lie inside one another, so a loop that is there twice fills
// nothing.
namespace quv::hatch {

/// Whether a picked area is one that is hatched already.
bool is_included(std::span<const Loop> loops, const Boundary& area);

/// Fills a picked area as well, whatever was picked of it before; or leaves it out where it is
/// part of a larger one that is filled.
void add_area(std::vector<Loop>& loops, const Boundary& area);

/// Outlines of objects, or of picked areas, as they are: only those that are there already are
/// passed over.
void add_outlines(std::vector<Loop>& loops, std::span<const Loop> outlines, double tolerance = 0);

}  // namespace quv::hatch
