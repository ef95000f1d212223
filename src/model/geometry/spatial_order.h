#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "model/geometry/box_index.h"

namespace quv {

/// Sorts items so that neighbours in the drawing become neighbours in the list. The order follows a
/// Z-order curve through the middles of their boxes. Items without a valid box go to the end, in
/// ascending order. Returns how many items have a valid box.
std::size_t order_by_place(std::vector<std::uint32_t>& items, std::span<const BBox> boxes);

/// Returns an index over all boxes. The item of an entry is the position of its box in the list.
BoxIndex index_over(std::span<const BBox> boxes);

}  // namespace quv
