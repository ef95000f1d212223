#pragma once

#include <compare>
#include <cstdint>

namespace quv {

/// The place of an object in the order of painting. Objects with a lower level are painted first.
/// The level follows from the draw order. Within a level, areas with a lower coat are painted
/// first: an area on top of another one has a higher coat. `PaintOrder` calculates both numbers,
/// and paint_order.h explains them.
struct PaintPlace {
    std::int32_t level = 0;
    std::uint32_t coat = 0;
    /// For a block reference, the greatest depth of an object in its block; 0 for all other
    /// objects. The depth says how early an object is painted: the object with the greatest depth
    /// comes first (tess/depths.h). A scene has a separate chunk for each depth.
    std::uint32_t max_inner_depth = 0;

    static constexpr std::uint32_t most_coats = 256;
    /// Whether several areas that overlap may have this same `PaintPlace`. Then they have to be
    /// painted one by one, in their order in the drawing. Usually, an area has a higher `coat` than
    /// the areas below it, so this isn't needed. But where more than 256 areas lie on one another,
    /// several of the upper areas get the same coat. Such shared coats have numbers from 256 on.
    bool goes_by_order() const { return coat >= most_coats; }
    friend auto operator<=>(const PaintPlace&, const PaintPlace&) = default;
};

}  // namespace quv
