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

// The interface `DisplaySink`, which receives what tessellation draws: lines and filled triangles,
// in drawing units. Scenes, plots, exports and searches implement it.
namespace quv {

/// A colour as one number. Usually, its bytes are alpha, blue, green and red, with alpha in the
/// highest byte. If the highest byte is 0, the colour is "by block": the object takes the colour of
/// the block reference that shows it. Such a number has no red, green and blue. Its lowest byte has
/// the transparency of the object, as 255 minus alpha. So the number 0 is "by block" and opaque.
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
/// Returns `color` with its alpha multiplied by the alpha of `by`. If both are half transparent,
/// the result has an opacity of a quarter.
constexpr ColorWord veiled(ColorWord color, ColorWord by) {
    return with_alpha(color, alpha_of(color) * alpha_of(by) / 255);
}
/// Returns the colour in which a block reference shows an object of its block. `color` is the
/// colour of the object. If that is "by block", the object gets the colour of the reference.
constexpr ColorWord shown_by(ColorWord reference, ColorWord color) {
    return is_by_block(color) ? veiled(reference, color) : color;
}
/// Returns the colour that a reference gives to an object that is "by block". Usually, the object
/// gets the transparency of the reference, too, which is a part of this colour. But if the object
/// has a transparency of its own, returns the colour of the reference without transparency.
constexpr ColorWord given_by(ColorWord reference, bool own_transparency) {
    return own_transparency ? with_alpha(reference, 255) : reference;
}

/// How a colour adapts to the background, which is white paper or the dark canvas. The shaders use
/// the same numbers.
namespace adapts {
inline constexpr std::uint8_t never = 0;
inline constexpr std::uint8_t like_foreground = 1;  // black on paper, white on the dark canvas
/// Adapts a colour in the same way as the colour of the block reference. For objects whose colour
/// is "by block".
inline constexpr std::uint8_t by_block = 2;
inline constexpr std::uint8_t like_ground = 3;     // the colour of the background, for wipeouts
inline constexpr std::uint8_t like_dark_line = 4;  // dark line: lighter on the dark canvas
/// Adapts a colour in the same way as the colour of the block reference, but never makes dark
/// colours lighter. For fills whose colour is "by block".
inline constexpr std::uint8_t area_by_block = 5;
}  // namespace adapts

/// How a line is drawn. `lw` -2, `pattern` 255 and `width` 255 mean "by block": the block reference
/// gives the value.
struct LineStyle {
    double lt_scale = 1;
    std::int16_t lw = -3;      // lineweight, in hundredths of a millimetre
    std::uint8_t pattern = 0;  // linetype: its row in LINETYPES; 0 is continuous
    std::uint8_t width = 4;    // width on the screen, in quarters of a pixel
    std::uint8_t adaptive = adapts::never;
    bool own_transparency = false;  // whether an object of a block has its own transparency

    std::uint32_t word() const { return pattern | width << 8 | adaptive << 16; }
    /// Whether the line is continuous and at most one pixel wide, which is fastest to draw. `width`
    /// is in quarters of a pixel.
    bool thin() const { return pattern == 0 && width <= 4; }
    friend bool operator==(const LineStyle&, const LineStyle&) = default;
};

/// The largest number of lines and triangles that block references may draw into one sink for the
/// screen. Without a limit, a file of a few kilobytes with nested arrays could need more memory
/// than there is.
inline constexpr std::size_t display_budget = 10'000'000;

/// The largest distance between a curve and its chords on a screen, in pixels.
inline constexpr double pixel_share = 0.2;

/// How finely hatch patterns have to be drawn, and afterwards, how they were drawn. A pattern
/// consists of strokes: lines, dashes and dots. If there are too many strokes, or if they are too
/// dense to be told apart, a translucent fill is drawn in their place.
struct PatternDetail {
    /// The area in view. Strokes and large block references outside of this area may be left out.
    /// If any were, `cut` is true afterwards.
    std::optional<BBox> window;
    bool cut = false;
    /// The size of a pixel that decides whether a pattern is too dense. If absent, the pixel size
    /// of the sink decides. With 0, no pattern is too dense. An export to a drawing file uses 0: it
    /// stores each stroke as a line, and the file can later be seen at any zoom.
    std::optional<double> pixel;
    /// How many more strokes may be drawn. If a pattern needs more, `left_out` becomes true.
    std::size_t room = display_budget;
    bool left_out = false;
    /// If false, no strokes are drawn, only the fills that replace dense patterns.
    bool show_strokes = true;
    /// The drawn patterns look right only for a range of pixel sizes, in drawing units: above
    /// `finest`, and up to `coarsest`. When the view zooms in, a pixel covers less of the drawing,
    /// so its size gets smaller. Below this range, the strokes of a dense pattern can be told
    /// apart, so they must replace its fill. Above this range, a pattern is too dense, so a fill
    /// must replace its strokes.
    double finest = 0, coarsest = std::numeric_limits<double>::infinity();
    bool any() const { return finest > 0 || std::isfinite(coarsest); }
    bool suit(double size) const { return (size > finest || finest == 0) && size <= coarsest; }
    /// Narrows the range from `finest` to `coarsest`, so that the patterns of a block look right in
    /// it, too. `scale` is the scale at which the block is shown.
    void add_block(const PatternDetail& of_block, double scale) {
        finest = std::max(finest, of_block.finest * scale);
        coarsest = std::min(coarsest, of_block.coarsest * scale);
    }
};

namespace hatch {
class GradientField;
}

/// Receives the lines and triangles that tessellation draws.
class DisplaySink {
  public:
    virtual ~DisplaySink() = default;

    /// `room` is the number of lines and triangles that block references may still draw into this
    /// sink. `room_in_blocks` is the largest number that a single block may have. A reference that
    /// exceeds one of these limits is drawn as a box, and `left_out` becomes true. Plots and
    /// exports set the limits by the free memory, and fail if a reference was drawn as a box.
    std::size_t room = display_budget;
    std::size_t room_in_blocks = display_budget;
    bool left_out = false;
    /// Whether the lines are drawn on a screen. Then a short line of a block may be left out if a
    /// similar line lies less than a pixel away.
    bool coarse = false;
    PatternDetail patterns;
    /// Returns the size of a pixel in drawing units. `tolerance` is the largest distance between a
    /// curve and its chords. On a screen, this is a fifth of a pixel. Plots and exports have no
    /// pixels and use the tolerance instead.
    double pixel(double tolerance) const { return coarse ? tolerance / pixel_share : tolerance; }
    double pattern_pixel(double tolerance) const {
        return patterns.pixel ? *patterns.pixel : pixel(tolerance);
    }

    /// Returns the depth of the lines and triangles that come next. The depth says how early they
    /// are painted (tess/depths.h). If one object of a block covers another one, the covered object
    /// has the greater depth, and is painted first. Outside of blocks, the depth is 0.
    std::uint32_t depth() const { return depth_; }
    virtual void set_depth(std::uint32_t depth) { depth_ = depth; }
    /// Limits which objects of blocks are drawn into this sink: only objects with depths from
    /// `first` to `last`. The depth of an object says how early it is painted in its block
    /// (tess/depths.h). A scene has a separate chunk for each depth, so it asks for one depth at a
    /// time.
    struct DepthRange {
        std::uint32_t first = 0, last = std::numeric_limits<std::uint32_t>::max();
        bool include(std::uint32_t depth) const { return depth >= first && depth <= last; }
    } depth_range;

    /// Whether the sink receives gradients as a few large triangles, by `gradient_triangle`.
    /// Otherwise it receives many small ones, by `shaded_triangle`. These are so small that
    /// blending the colours of their corners gives the gradient.
    bool whole_gradients = false;

    virtual void line(P a, P b, ColorWord color) = 0;
    /// Draws one stroke of a hatch pattern: an unbroken line from edge to edge of the hatch, or a
    /// dash, or a dot. On a screen, an unbroken stroke ends exactly at the edge. Ordinary lines are
    /// drawn a little longer, to fill the corners where they meet.
    virtual void hatch_line(P a, P b, bool /*unbroken*/, ColorWord color) { line(a, b, color); }
    /// Strokes of a hatch pattern: either only unbroken lines, or only dashes and dots.
    struct HatchLines {
        std::vector<std::pair<P, P>> lines;
        bool unbroken = false;
    };
    /// Draws very many strokes of a hatch pattern. A sink may override this function if it can do
    /// that faster than stroke by stroke.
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
    /// Draws a line of a table. Only a sink that records a block needs the `TableAxes`. With them,
    /// a mirrored block reference can keep its tables readable.
    virtual void table_line(P a, P b, const TableAxes&, ColorWord color) { line(a, b, color); }
    /// Fills a triangle with the background colour, which hides everything below, as wipeouts do.
    virtual void mask_triangle(P a, P b, P c) = 0;
    virtual void triangle(P a, P b, P c, ColorWord color) = 0;
    /// Fills a triangle with colours that are blended between its corners, for gradients and for
    /// the background colour of hatches. These colours never change with the background of the
    /// drawing.
    virtual void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) = 0;
    /// Fills a triangle of a gradient between two colours: that of the block reference, and
    /// `other`. The three numbers say how much of the reference's colour each corner has, from 0 to
    /// 1. Only gradients in blocks need this function.
    virtual void mixed_triangle(const P (&corners)[3], const float (&)[3], ColorWord other) {
        shaded_triangle(corners, {other, other, other});
    }
    /// Fills a triangle with a gradient. Only sinks with `whole_gradients` receive this call.
    virtual void gradient_triangle(const P (&)[3], const hatch::GradientField&) {}
    /// Sets how the next lines are drawn, and how the colours of the next triangles adapt to the
    /// background.
    virtual void set_line_style(const LineStyle& style) = 0;
    /// Announces that the next triangles belong to another object. Plots have to know this for
    /// translucent areas: the triangles of one object form an area of even colour, but where two
    /// objects overlap, both are visible.
    virtual void begin_object() {}

  private:
    std::uint32_t depth_ = 0;
};

}  // namespace quv
