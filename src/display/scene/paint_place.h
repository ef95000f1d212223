#pragma once

#include <compare>
#include <cstdint>

namespace quv {

/// When an object is painted. A lower level is painted before a higher one. Within a level, areas
/// of a lower coat are painted before those of a higher one. `PaintOrder` finds both numbers.
struct PaintPlace {
    std::int32_t level = 0;
    std::uint32_t coat = 0;
    /// The greatest depth of what a block reference shows (tess/depths.h). Each depth is painted
    /// separately.
    std::uint32_t steps = 0;

    static constexpr std::uint32_t most_coats = 256;
    /// Whether the areas with this coat are painted one by one, in the order in which they stand in
    /// the drawing. This is so where more than 256 areas lie on one another.
    bool goes_by_order() const { return coat >= most_coats; }
    friend auto operator<=>(const PaintPlace&, const PaintPlace&) = default;
};

}  // namespace quv
