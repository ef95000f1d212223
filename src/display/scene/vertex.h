#pragma once

#include "display/tess/sink.h"

// What the GPU reads: positions relative to an origin that goes with the list.
namespace quv {

struct PlainVertex {
    float x, y;
    ColorWord color;
    std::uint32_t adaptive;  // LineStyle::adaptive; 3 for a mask
};
static_assert(sizeof(PlainVertex) == 16);

/// A wide or dashed line piece. The shader gives it its width on the screen and
/// measures its dashes along it.
struct StyledLine {
    float ax, ay, bx, by;
    float start;          // of the piece, from the start of the dash chain
    float lt_scale;       // stretches the dashes
    std::uint32_t style;  // LineStyle::word
    ColorWord color;
};
static_assert(sizeof(StyledLine) == 32);

/// A line of a sign that has the same size at every zoom. Its ends are so many points of
/// the screen away from its place.
struct MarkerLine {
    float x, y;
    float ax, ay, bx, by;
    std::uint32_t style;  // LineStyle::word
    ColorWord color;
};
static_assert(sizeof(MarkerLine) == 32);
inline MarkerLine marker(P at, P from, P to, std::uint32_t style, ColorWord color) {
    const auto f = [](double x) { return static_cast<float>(x); };
    return {f(at.x), f(at.y), f(from.x), f(from.y), f(to.x), f(to.y), style, color};
}

}  // namespace quv
