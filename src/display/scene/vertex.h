#pragma once

#include "display/sink.h"

// Vertices and lines in the form in which the GPU reads them. Coordinates far from 0 would lose
// their precision in 32 bits, so they are relative to an origin that belongs to the whole list,
// such as `SceneChunk::origin`.
namespace quv {

/// What the end of a line meets. The shader makes the line longer or shorter there.
enum class LineEnd : std::uint32_t {
    /// The end may meet another line. The shader extends opaque lines by half their width, to fill
    /// the corner between them.
    Joint,
    /// The line ends at the edge of a hatched area, and must not reach beyond this edge.
    Edge,
    /// The end meets nothing, like the end of a dash or a dot in a hatch pattern. The shader
    /// extends the line by half its width, or dots would be too pale.
    Free
};

constexpr LineEnd end_of_hatch_line(bool unbroken) {
    return unbroken ? LineEnd::Edge : LineEnd::Free;
}

struct PlainVertex {
    float x, y;
    ColorWord color;
    std::uint32_t look;  // lowest byte: `LineStyle::adaptive`; the bits above: a `LineEnd`

    std::uint32_t adaptive() const { return look & 255; }
    LineEnd end() const { return LineEnd(look >> 8); }
    static constexpr std::uint32_t look_of(std::uint32_t adaptive, LineEnd end) {
        return adaptive | static_cast<std::uint32_t>(end) << 8;
    }
};
static_assert(sizeof(PlainVertex) == 16);

/// A wide or dashed line. The shader calculates its width and its dashes for the current zoom.
struct StyledLine {
    float ax, ay, bx, by;
    float start;          // total length of the connected lines before it, for the dashes
    float lt_scale;       // factor for the length of the dashes
    std::uint32_t style;  // linetype and width (`LineStyle::word`); highest byte: both `LineEnd`s
    ColorWord color;

    void set_end_at_a(LineEnd end) { style |= static_cast<std::uint32_t>(end) << 24; }
    void set_end_at_b(LineEnd end) { style |= static_cast<std::uint32_t>(end) << 26; }
};
static_assert(sizeof(StyledLine) == 32);

/// A line of a marker, such as a point object. Markers have the same size on the screen at every
/// zoom. (x, y) is the place of the marker in the drawing. (ax, ay) and (bx, by) are the ends of
/// the line, relative to that place, in points of the screen.
struct MarkerLine {
    float x, y;
    float ax, ay, bx, by;
    std::uint32_t style;  // linetype, width and kind of colour, as `LineStyle::word` returns them
    ColorWord color;
};
static_assert(sizeof(MarkerLine) == 32);
inline MarkerLine marker(P at, P from, P to, std::uint32_t style, ColorWord color) {
    const auto f = [](double x) { return static_cast<float>(x); };
    return {f(at.x), f(at.y), f(from.x), f(from.y), f(to.x), f(to.y), style, color};
}

}  // namespace quv
