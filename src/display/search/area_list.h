#pragma once

#include <optional>
#include <span>
#include <vector>

#include "display/hatch/hatch.h"

// Areas that are added to a hatch and taken away again. What a hatch fills follows
// from how its loops lie inside one another, so a loop that is there twice fills
// nothing.
namespace quv::hatch {

/// The loops around one picked area and its islands, or the outlines of selected
/// objects.
struct AddedArea {
    std::vector<Loop> loops;
    bool selected = false;
};

/// Whether the picked area around a point is one that is hatched already.
bool is_included(std::span<const Loop> loops, const AddedArea& area, P point);

/// Of a loop that a picked area has in common with the hatch, both copies go: so an
/// island is filled, before or after its floor. A selected outline that is there
/// already is passed over.
void add_area(std::vector<Loop>& loops, const AddedArea& area);

}  // namespace quv::hatch
