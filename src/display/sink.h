#pragma once

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <cstdint>
#include <limits>
#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "model/point.h"

// What tessellation hands out: line pieces and filled triangles, in drawing units.
namespace quv {

/// Alpha, blue, green, red from the top byte down. Alpha 0 means by block: the
/// colour of the reference that shows the object. There the lowest byte tells what
/// is missing for an opaque one, so that 0 takes that colour as it is.
using ColorWord = std::uint32_t;
constexpr bool is_by_block(ColorWord color) { return color < 0x1000000; }
constexpr unsigned alpha_of(ColorWord color) {
    return is_by_block(color) ? 255 - (color & 255) : color >> 24;
}
constexpr ColorWord with_alpha(ColorWord color, unsigned alpha) {
    const unsigned seen = alpha > 0 ? alpha : 1;
    return is_by_block(color) ? 255 - seen : (color & 0xffffff) | seen << 24;
}
/// As strong as it is under a veil of another one.
constexpr ColorWord veiled(ColorWord color, ColorWord by) {
    return with_alpha(color, alpha_of(color) * alpha_of(by) / 255);
}
/// A colour of a block where a reference shows it.
constexpr ColorWord shown_by(ColorWord reference, ColorWord color) {
    return is_by_block(color) ? veiled(reference, color) : color;
}
/// What a reference gives to an object that asks for its colour: one that has a transparency of
/// its own is no more transparent than that.
constexpr ColorWord given_by(ColorWord reference, bool own_transparency) {
    return own_transparency ? with_alpha(reference, 255) : reference;
}

/// How a colour follows the ground on which it shows. The shaders know these numbers, too.
namespace adapts {
inline constexpr std::uint8_t never = 0;
inline constexpr std::uint8_t like_foreground = 1;  // black on paper, white beside it
inline constexpr std::uint8_t by_block = 2;
inline constexpr std::uint8_t like_ground = 3;     // what hides others
inline constexpr std::uint8_t like_dark_line = 4;  // lighter beside paper, to be seen there
inline constexpr std::uint8_t area_by_block = 5;   // the same as by block, but areas stay dark
}  // namespace adapts

/// How line pieces are drawn. `lw` -2, `pattern` 255 and `width` 255 mean by block.
struct LineStyle {
    double lt_scale = 1;
    std::int16_t lw = -3;      // hundredths of a millimetre
    std::uint8_t pattern = 0;  // row of the linetype table, 0 continuous
    std::uint8_t width = 4;    // quarter pixels
    std::uint8_t adaptive = adapts::never;
    bool own_transparency = false;  // in a block: see `given_by`

    std::uint32_t word() const { return pattern | width << 8 | adaptive << 16; }
    /// What the GPU draws as a plain line of one pixel.
    bool thin() const { return pattern == 0 && width <= 4; }
    friend bool operator==(const LineStyle&, const LineStyle&) = default;
};

/// What a screen lets the references of one drawing add to one list: a few
/// kilobytes of nested arrays can ask for more than any memory holds.
inline constexpr std::size_t display_budget = 10'000'000;

/// On a screen curves keep within this part of a pixel.
inline constexpr double pixel_share = 0.2;

/// How the strokes of hatch patterns go into one list. A pattern that is too
/// dense to be told apart, or too large, shows as a translucent fill.
struct PatternDetail {
    /// What is looked at. Strokes elsewhere may be left out, and so may references
    /// that show very much; `cut` says that some were.
    std::optional<BBox> window;
    bool cut = false;
    /// By which they are judged, when it isn't the sink's own: 0 for what is stored.
    std::optional<double> pixel;
    /// How many more strokes there is room for; `left_out` says that some did not fit.
    std::size_t room = display_budget;
    bool left_out = false;
    /// Else only the fills in place of dense patterns count.
    bool show_strokes = true;
    /// Between these sizes of a pixel the same patterns are too dense.
    double finest = 0, coarsest = std::numeric_limits<double>::infinity();
    bool any() const { return finest > 0 || std::isfinite(coarsest); }
    bool suit(double size) const { return (size > finest || finest == 0) && size <= coarsest; }
    /// Takes in those of a block, which a reference shows larger or smaller.
    void add_block(const PatternDetail& of_block, double scale) {
        finest = std::max(finest, of_block.finest * scale);
        coarsest = std::min(coarsest, of_block.coarsest * scale);
    }
};

namespace hatch {
class GradientField;
}

class DisplaySink {
  public:
    virtual ~DisplaySink() = default;

    /// How many primitives block references may still replay into this sink, and
    /// how many one block may hold. What does not fit shows as a box, and `left_out`
    /// says so. An output, which shows no boxes, takes all that it can bear, and
    /// fails when even that was not enough.
    std::size_t room = display_budget;
    std::size_t room_in_blocks = display_budget;
    bool left_out = false;
    /// Whether block references may leave out details that lie within half a
    /// pixel of others: on a screen, where a pixel is five tolerances.
    bool coarse = false;
    PatternDetail patterns;
    /// The size of a pixel; outputs have one as large as their tolerance.
    double pixel(double tolerance) const { return coarse ? tolerance / pixel_share : tolerance; }
    double pattern_pixel(double tolerance) const {
        return patterns.pixel ? *patterns.pixel : pixel(tolerance);
    }

    /// How deep a reference shows what comes now (tess/depths.h); 0 for everything else.
    std::uint32_t depth() const { return depth_; }
    virtual void set_depth(std::uint32_t depth) { depth_ = depth; }
    /// Who paints one of these steps after the other takes only some of them at a time.
    struct Steps {
        std::uint32_t first = 0, last = std::numeric_limits<std::uint32_t>::max();
        bool include(std::uint32_t depth) const { return depth >= first && depth <= last; }
    } steps;

    /// Gradients come as `gradient_triangle`, few and large; others take triangles so small
    /// that the colours between their corners are those of the gradient.
    bool whole_gradients = false;

    virtual void line(P a, P b, ColorWord color) = 0;
    /// A line of a hatch that goes from edge to edge of its area, or a dot or a dash: screens
    /// end them differently from lines that meet others.
    virtual void hatch_line(P a, P b, bool /*unbroken*/, ColorWord color) { line(a, b, color); }
    struct HatchLines {
        std::vector<std::pair<P, P>> lines;
        bool unbroken = false;
    };
    /// Very many, list by list.
    virtual void hatch_lines(std::span<const HatchLines> lists, ColorWord color) {
        for (const HatchLines& list : lists) {
            for (const auto& [a, b] : list.lines) hatch_line(a, b, list.unbroken, color);
        }
    }
    /// A line of a sign that has the same size at every zoom. Its ends are so many pixels
    /// away from a point; a sink that keeps no signs draws it as large as a pixel is now.
    virtual void marker_line(P at, P from, P to, double pixel, ColorWord color) {
        line(at + from * pixel, at + to * pixel, color);
    }
    /// A line of a table, which mirrored references show as it reads. Only blocks are drawn
    /// with it.
    virtual void table_line(P a, P b, const TableAxes&, ColorWord color) { line(a, b, color); }
    /// Filled with the background, over everything below.
    virtual void mask_triangle(P a, P b, P c) = 0;
    virtual void triangle(P a, P b, P c, ColorWord color) = 0;
    /// In colours of its own, which never turn dark on a light ground: gradients and
    /// the grounds of hatches.
    virtual void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) = 0;
    /// A gradient in a block may begin with the reference's colour: so much of it is at
    /// each corner, and the rest is another one. Only blocks are drawn with it.
    virtual void mixed_triangle(const P (&corners)[3], const float (&)[3], ColorWord other) {
        shaded_triangle(corners, {other, other, other});
    }
    /// A part of a gradient's area.
    virtual void gradient_triangle(const P (&)[3], const hatch::GradientField&) {}
    /// For the lines that follow.
    virtual void set_line_style(const LineStyle& style) = 0;
    /// What follows belongs to another one: where translucent areas of two objects overlap, it
    /// shows.
    virtual void end_object() {}

  private:
    std::uint32_t depth_ = 0;
};

}  // namespace quv
