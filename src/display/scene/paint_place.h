#pragma once

#include <compare>
#include <cstdint>

namespace quv {

/// The place of an object in the order of painting. Lower levels are painted first. Within a level,
/// areas with lower coats are painted first. `PaintOrder` calculates both numbers, and
/// paint_order.h explains them.
struct PaintPlace {
    std::int32_t level = 0;
    std::uint32_t coat = 0;
    /// The greatest depth in the block that a reference shows (tess/depths.h); 0 for all other
    /// objects. Each depth is painted separately.
    std::uint32_t steps = 0;

    static constexpr std::uint32_t most_coats = 256;
    /// Whether areas with this coat are painted one by one, in their order in the drawing. This is
    /// so for the coats from 256 on. They are used where more than 256 areas lie on one another.
    bool goes_by_order() const { return coat >= most_coats; }
    friend auto operator<=>(const PaintPlace&, const PaintPlace&) = default;
};

}  // namespace quv
