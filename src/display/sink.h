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

// The interface through which tessellation hands out what it draws: lines and filled triangles, in
// drawing units. Scenes, plots, exports and searches implement it.
namespace quv {

/// A colour as one number: alpha in the highest byte, then blue, green and red. Alpha 0 means "by
/// block": the object takes the colour of the block reference that shows it. Then the lowest byte
/// is 255 minus the alpha of the object, so the number 0 is an opaque object that is by block.
using ColorWord = std::uint32_t;
constexpr bool is_by_block(ColorWord color) { return color < 0x1000000; }
constexpr unsigned alpha_of(ColorWord color) {
    return is_by_block(color) ? 255 - (color & 255) : color >> 24;
}
/// Returns a colour with another alpha. The alpha becomes at least 1, since 0 means "by block".
constexpr ColorWord with_alpha(ColorWord color, unsigned alpha) {
    const unsigned seen = alpha > 0 ? alpha : 1;
    return is_by_block(color) ? 255 - seen : (color & 0xffffff) | seen << 24;
}
/// Returns `color` with its alpha multiplied by that of `by`: two halves give a quarter.
constexpr ColorWord veiled(ColorWord color, ColorWord by) {
    return with_alpha(color, alpha_of(color) * alpha_of(by) / 255);
}
/// Returns the colour that an object of a block shows in a reference. If the object is by block,
/// that is the colour of the reference.
constexpr ColorWord shown_by(ColorWord reference, ColorWord color) {
    return is_by_block(color) ? veiled(reference, color) : color;
}
/// Returns the colour that a reference gives to an object that is by block. If the object has a
/// transparency of its own, that of the reference doesn't count: the colour becomes opaque.
constexpr ColorWord given_by(ColorWord reference, bool own_transparency) {
    return own_transparency ? with_alpha(reference, 255) : reference;
}

/// How a colour changes with the background on which it shows: white paper, or the dark canvas
/// beside it. The shaders use the same numbers.
namespace adapts {
inline constexpr std::uint8_t never = 0;
inline constexpr std::uint8_t like_foreground = 1;  // black on paper, white on the dark canvas
inline constexpr std::uint8_t by_block = 2;         // as the block reference that shows the object
inline constexpr std::uint8_t like_ground = 3;      // the colour of the background, for wipeouts
inline constexpr std::uint8_t like_dark_line = 4;   // lighter on the dark canvas, to show there
inline constexpr std::uint8_t area_by_block = 5;    // like `by_block`, but a dark area stays dark
}  // namespace adapts

/// How a line is drawn. `lw` -2, `pattern` 255 and `width` 255 mean "by block": the block reference
/// gives the value.
struct LineStyle {
    double lt_scale = 1;
    std::int16_t lw = -3;      // lineweight, in hundredths of a millimetre
    std::uint8_t pattern = 0;  // linetype, as a row of LINETYPES; 0 is continuous
    std::uint8_t width = 4;    // width on the screen, in quarters of a pixel
    std::uint8_t adaptive = adapts::never;
    bool own_transparency = false;  // whether an object of a block has one; see `given_by`

    std::uint32_t word() const { return pattern | width << 8 | adaptive << 16; }
    /// Whether the line is continuous and at most one pixel wide, which is fastest to draw.
    bool thin() const { return pattern == 0 && width <= 4; }
    friend bool operator==(const LineStyle&, const LineStyle&) = default;
};

/// The largest number of lines and triangles that block references may add to one list on a screen.
/// Without a limit, a few kilobytes of nested arrays could ask for more than any memory holds.
inline constexpr std::size_t display_budget = 10'000'000;

/// The largest distance between a curve and its chords on a screen, in pixels.
inline constexpr double pixel_share = 0.2;

/// Says in which detail hatch patterns are drawn, and then records what was drawn. A pattern is
/// drawn as strokes: lines, dashes and dots. A translucent fill replaces them if they are too dense
/// to be told apart, or too many.
struct PatternDetail {
    /// The area in view. Strokes outside of it may be left out, and so may references to large
    /// blocks. `cut` then becomes true.
    std::optional<BBox> window;
    bool cut = false;
    /// The size of a pixel, by which a pattern counts as too dense, if it isn't the size that the
    /// sink has. With 0, no pattern is too dense. That serves when strokes are stored as lines.
    std::optional<double> pixel;
    /// How many more strokes may be drawn. `left_out` becomes true if a pattern needs more.
    std::size_t room = display_budget;
    bool left_out = false;
    /// If false, no strokes are drawn, only the fills that replace dense patterns.
    bool show_strokes = true;
    /// The drawn patterns serve for pixels larger than `finest` and up to `coarsest`. With smaller
    /// pixels, strokes would replace a fill; with larger ones, a fill would replace strokes.
    double finest = 0, coarsest = std::numeric_limits<double>::infinity();
    bool any() const { return finest > 0 || std::isfinite(coarsest); }
    bool suit(double size) const { return (size > finest || finest == 0) && size <= coarsest; }
    /// Narrows the range of pixel sizes by that of a block that is shown at this scale.
    void add_block(const PatternDetail& of_block, double scale) {
        finest = std::max(finest, of_block.finest * scale);
        coarsest = std::min(coarsest, of_block.coarsest * scale);
    }
};

namespace hatch {
class GradientField;
}

/// Receives what tessellation draws.
class DisplaySink {
  public:
    virtual ~DisplaySink() = default;

    /// How many more lines and triangles block references may add to this sink, and how many one
    /// block may hold. A reference that needs more is drawn as a box, and `left_out` becomes true.
    /// Plots and exports set the limits by the memory that there is, and fail if a reference didn't
    /// fit.
    std::size_t room = display_budget;
    std::size_t room_in_blocks = display_budget;
    bool left_out = false;
    /// Whether short lines of a block may be left out if others less than a pixel away look like
    /// them. True for screens, where a pixel is five times the tolerance.
    bool coarse = false;
    PatternDetail patterns;
    /// Returns the size of a pixel in drawing units. Plots and exports have no pixels and use their
    /// tolerance instead.
    double pixel(double tolerance) const { return coarse ? tolerance / pixel_share : tolerance; }
    double pattern_pixel(double tolerance) const {
        return patterns.pixel ? *patterns.pixel : pixel(tolerance);
    }

    /// The depth at which a reference shows the lines and triangles that come next (tess/depths.h);
    /// 0 for all other objects.
    std::uint32_t depth() const { return depth_; }
    virtual void set_depth(std::uint32_t depth) { depth_ = depth; }
    /// The range of depths that references draw into this sink. A scene paints one depth after
    /// another, so it asks for them one at a time.
    struct Steps {
        std::uint32_t first = 0, last = std::numeric_limits<std::uint32_t>::max();
        bool include(std::uint32_t depth) const { return depth >= first && depth <= last; }
    } steps;

    /// Whether gradients come as a few large triangles, by `gradient_triangle`. Otherwise they come
    /// as `shaded_triangle`s, so small that blending the colours of their corners gives the
    /// gradient.
    bool whole_gradients = false;

    virtual void line(P a, P b, ColorWord color) = 0;
    /// Draws a line of a hatch pattern: an unbroken one from edge to edge of the hatch, or else a
    /// dash or a dot. A screen ends such lines differently from lines that meet others.
    virtual void hatch_line(P a, P b, bool /*unbroken*/, ColorWord color) { line(a, b, color); }
    /// Lines of a hatch pattern: either all unbroken, or all dashes and dots.
    struct HatchLines {
        std::vector<std::pair<P, P>> lines;
        bool unbroken = false;
    };
    /// Draws very many lines of a hatch pattern. A sink may override this to be faster than line by
    /// line.
    virtual void hatch_lines(std::span<const HatchLines> lists, ColorWord color) {
        for (const HatchLines& list : lists) {
            for (const auto& [a, b] : list.lines) hatch_line(a, b, list.unbroken, color);
        }
    }
    /// Draws a line of a point marker, which has the same size at every zoom. `from` and `to` are
    /// distances from the point `at`, in pixels. A sink that can't store such lines draws them at
    /// the present size of a pixel.
    virtual void marker_line(P at, P from, P to, double pixel, ColorWord color) {
        line(at + from * pixel, at + to * pixel, color);
    }
    /// Draws a line of a table. Sinks that place the lines of a block later need `TableAxes`, since
    /// tables stay readable in mirrored references.
    virtual void table_line(P a, P b, const TableAxes&, ColorWord color) { line(a, b, color); }
    /// Fills a triangle with the background colour, which hides everything below, as wipeouts do.
    virtual void mask_triangle(P a, P b, P c) = 0;
    virtual void triangle(P a, P b, P c, ColorWord color) = 0;
    /// Fills a triangle with colours that are blended between its corners, for gradients and for
    /// the background colour of hatches. These colours never change with the background of the
    /// drawing.
    virtual void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) = 0;
    /// Fills a triangle of a gradient that begins with the colour of a block reference. The numbers
    /// are the shares of that colour at the corners; the rest is the colour `other`. Only gradients
    /// in blocks need this.
    virtual void mixed_triangle(const P (&corners)[3], const float (&)[3], ColorWord other) {
        shaded_triangle(corners, {other, other, other});
    }
    /// Fills a triangle with a gradient. Only called for sinks with `whole_gradients`.
    virtual void gradient_triangle(const P (&)[3], const hatch::GradientField&) {}
    /// Sets how the next lines are drawn, and how the colours of the next triangles follow the
    /// background.
    virtual void set_line_style(const LineStyle& style) = 0;
    /// Says that the next triangles belong to another object. A translucent object has the same
    /// colour everywhere, but where it overlaps another one, both show.
    virtual void end_object() {}

  private:
    std::uint32_t depth_ = 0;
};

}  // namespace quv
