#pragma once

#include <compare>
#include <cstdint>

namespace quv {

/// Where on the pile of a drawing something lies; see `PaintOrder`.
struct PaintPlace {
    std::int32_t level = 0;
    std::uint32_t coat = 0;
    /// So many more times it is drawn for what lies deeper in a reference; see tess/depths.h.
    std::uint32_t steps = 0;

    static constexpr std::uint32_t most_coats = 256;
    /// Where hundreds of areas lie on one another they go by their order alone: all that have such
    /// a coat are painted one after the other, as they follow in the drawing.
    bool goes_by_order() const { return coat >= most_coats; }
    friend auto operator<=>(const PaintPlace&, const PaintPlace&) = default;
};

}  // namespace quv
