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
    /// For a block reference, the greatest depth of an object in its block; 0 for all other
    /// objects. Greater depths are painted earlier (tess/depths.h), and each depth separately.
    std::uint32_t steps = 0;

    static constexpr std::uint32_t most_coats = 256;
    /// Whether areas that overlap share this place, so that they have to be painted one by one, in
    /// their order in the drawing. Usually, each area has a higher `coat` than the areas below it.
    /// But where more than 256 areas lie on one another, the upper ones share coats. These coats
    /// have numbers from 256 on.
    bool goes_by_order() const { return coat >= most_coats; }
    friend auto operator<=>(const PaintPlace&, const PaintPlace&) = default;
};

}  // namespace quv
