#pragma once

#include "display/sink.h"

// What the GPU reads: positions relative to an origin that goes with the list.
namespace quv {

struct PlainVertex {
    float x, y;
    ColorWord color;
    std::uint32_t adaptive;  // LineStyle::adaptive; 3 for a mask
};
static_assert(sizeof(PlainVertex) == 16);

/// Corner of a wide or dashed line piece: the shader moves it sideways by half
/// the width on the screen and measures the dashes along the piece.
struct StyledVertex {
    float x, y;
    float dx, dy;         // unit direction of the piece
    float dist;           // from the start of the dash chain, over the linetype scale
    float side;           // -1 or +1
    std::uint32_t style;  // LineStyle::word
    ColorWord color;
};
static_assert(sizeof(StyledVertex) == 32);

}  // namespace quv
