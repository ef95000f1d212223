#pragma once

#include "display/sink.h"

// What the GPU reads: positions relative to an origin that goes with the list.
namespace quv {

/// What there is at the end of a line, which tells how far it reaches.
enum class LineEnd : std::uint32_t {
    Joint,  // another line: half the width fills the corner, but translucent ones don't overlap
    Edge,   // that of a hatch, behind which nothing shall stick out
    Free    // nothing: half the width, or dots would fade
};

constexpr LineEnd end_of_hatch_line(bool unbroken) {
    return unbroken ? LineEnd::Edge : LineEnd::Free;
}

struct PlainVertex {
    float x, y;
    ColorWord color;
    std::uint32_t look;  // LineStyle::adaptive; above it the LineEnd

    std::uint32_t adaptive() const { return look & 255; }
    LineEnd end() const { return LineEnd(look >> 8); }
    static constexpr std::uint32_t look_of(std::uint32_t adaptive, LineEnd end) {
        return adaptive | static_cast<std::uint32_t>(end) << 8;
    }
};
static_assert(sizeof(PlainVertex) == 16);

/// A wide or dashed line piece. The shader gives it its width on the screen and
/// measures its dashes along it.
struct StyledLine {
    float ax, ay, bx, by;
    float start;          // of the piece, from the start of the dash chain
    float lt_scale;       // stretches the dashes
    std::uint32_t style;  // LineStyle::word; above it the LineEnd at a, and the one at b
    ColorWord color;

    void set_end_at_a(LineEnd end) { style |= static_cast<std::uint32_t>(end) << 24; }
    void set_end_at_b(LineEnd end) { style |= static_cast<std::uint32_t>(end) << 26; }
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
