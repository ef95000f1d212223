#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "display/sink.h"
#include "model/geom_kinds.h"

// What hatches draw: the areas within their loops, patterns, fills and gradients.
namespace quv::hatch {

using Loop = std::vector<P>;
BBox box_of(const Loop& loop);
/// Returns a loop without the vertices that lie on a straight line between others, within the
/// tolerance.
Loop straightened(const Loop& loop, double tolerance);

double net_area(std::span<const Loop> loops);
/// Whether a point lies inside of an odd number of loops. So a loop within another one is a hole.
bool point_in_loops(std::span<const Loop> loops, P point);
/// Returns the index of the smallest loop around a point; nothing if no loop contains it.
std::optional<std::size_t> loop_at_point(std::span<const Loop> loops, P point);
/// Returns the indices of the smallest loop around a point and of the loops directly inside that
/// one. Returns an empty list if no loop contains the point.
std::vector<std::size_t> area_at_point(std::span<const Loop> loops, P point);

struct Triangle {
    P a, b, c;
};
/// Returns triangles that fill the loops, but not the islands in them. Copes with holes that touch
/// each other, repeated points, and loops that cross themselves or others. Always ends, and never
/// fails.
std::vector<Triangle> triangulate_fill(std::span<const Loop> loops);
/// Returns a point well inside the area that the loops fill.
P place_inside(std::span<const Loop> loops);

/// A family of parallel lines of a hatch pattern. Lengths are in pattern units: inches or drawing
/// units.
struct PatternLine {
    double angle;  // direction of the lines, in degrees
    P origin;
    P offset;                    // from one line to the next: x along the lines, y across
    std::vector<double> dashes;  // positive: length of a dash, negative: of a gap, 0: a dot
};
/// A small drawing that a hatch pattern repeats in rows and columns, in pattern units.
struct PatternTile {
    std::vector<std::pair<P, P>> segments;
    std::vector<P> dots;
    double width = 1, height = 1;
    double row_shift = 0;  // how far each row is shifted against the one below
};
struct Pattern {
    std::string name;
    std::string description;
    std::vector<PatternLine> lines;
    std::optional<PatternTile> tile;
    bool metric = false;  // lengths are in drawing units, not in inches
};
const std::vector<Pattern>& patterns();
/// Returns the pattern with this name, in upper or lower case; null if there is none.
const Pattern* find_pattern(std::string_view name);
/// Returns the pattern whose lines a hatch shows for a pattern name. Returns ANSI31 for an unknown
/// name, and for "SOLID", which has no lines.
const Pattern& drawn_pattern(std::string_view name);

/// A kind of gradient: how its two colours lie in the area of a hatch.
struct Gradient {
    enum class Form : std::uint8_t { Linear, Cylinder, Spherical, Hemispherical, Curved };
    std::string_view name;
    Form form;
    bool from_first;  // whether the gradient begins with the first colour
};
std::span<const Gradient> gradients();
/// Returns the gradient with this name, which must be in capitals; null if there is none.
const Gradient* find_gradient(std::string_view name);

/// Returns a mix of two colours, in which `to` has this share: 0 gives `from`, 1 gives `to`.
ColorWord mixed(ColorWord from, ColorWord to, double share);

/// A gradient as PDF and SVG files describe it. The colours change evenly from 0 to 1 along the x
/// axis of a frame, or from the origin of the frame outwards.
struct ColorRamp {
    Affine frame;                   // from the coordinates of the frame to those of the drawing
    bool round = false;             // whether the colours lie in circles around the origin
    double begin = 0;               // the first colour reaches up to here, then they change
    std::vector<ColorWord> colors;  // at least two colours, at equal distances
};

/// The gradient of one hatch. Tells its colour at every point.
class GradientField {
  public:
    GradientField(const Hatch& hatch, ColorWord color);
    ColorWord color_at(P point) const;
    ColorWord color_in_middle() const { return color_at(middle_); }
    ColorRamp ramp() const;
    /// Returns the gradient as a block reference of this colour and placement shows it.
    GradientField placed(const Affine& placement, ColorWord reference) const;

    /// Whether the gradient begins with the colour of the block reference that shows it. At each
    /// point, `share_of_reference` tells how much of that colour shows. The remainder is the colour
    /// `rest`.
    bool begins_by_block() const { return by_block_; }
    float share_of_reference(P point) const;
    ColorWord rest() const { return rest_; }

    /// Whether the colours at the corners of a triangle are enough to blend all others in it. Then
    /// the triangle must not cross the crease: the line where the colours turn back to the first
    /// one.
    bool is_even() const { return !round_; }
    /// Returns a positive number on one side of the crease and a negative one on the other. Returns
    /// 0 on the crease, and for a gradient without one.
    double beside_crease(P point) const { return returns_ ? in_frame(point).x - 0.5 : 0; }

    friend bool operator==(const GradientField&, const GradientField&) = default;

  private:
    void lay(const Hatch& hatch, Gradient::Form form);
    P in_frame(P point) const;
    /// Returns the share of the second colour at a point, from 0 to 1.
    double share_at(P point) const;

    bool by_block_ = false;
    double start_share_ = 0, end_share_ = 0;  // shares of the reference's colour
    ColorWord rest_ = 0;
    ColorWord start_ = 0, end_ = 0;
    P middle_;
    // The frame and the form of the gradient, as in a `ColorRamp`.
    Affine frame_;
    bool round_ = false;
    bool returns_ = false;  // whether the colours turn back to the first one from the middle on
    double begin_ = 0;
};

/// Whether a hatch draws lines, with or without a background colour. Otherwise it is a fill or a
/// gradient.
inline bool has_lines(const Hatch& hatch) {
    return hatch.htype == HatchType::Pattern || hatch.htype == HatchType::User;
}

/// Whether a hatch fills its whole area with colour, so that nothing below shows between its lines.
inline bool fills(const Hatch& hatch) { return !has_lines(hatch) || hatch.bg; }

/// Returns the opacity that a hatch has by its own transparency, from 0.1 to 1.
double opacity(const Hatch& hatch);
/// Opacity of the fill that replaces a pattern whose lines are too dense or too many.
inline constexpr double opacity_of_dense_lines = 0.35;

/// Draws a hatch: its background colour, and its fill or pattern lines. `DisplaySink::patterns`
/// says in which detail. `show_transparency` says whether the hatch's own transparency counts.
void tessellate_hatch(const Hatch& hatch, double unit_factor, double tolerance, ColorWord color,
                      DisplaySink& sink, bool show_transparency);

/// Estimates how many strokes the pattern of a hatch has, in a window if one is given. Returns 0
/// for a fill, and for a pattern that is too dense for this size of a pixel.
double stroke_count(const Hatch& hatch, double unit_factor, double pixel = 0,
                    const std::optional<BBox>& window = {});
/// The number of strokes in the pattern of one hatch. In a block, the hatch may show many times.
struct PatternCount {
    double strokes, times;  // strokes of one hatch, and how often it shows
    PatternCount(double strokes_, double times_ = 1) : strokes(strokes_), times(times_) {}
};
/// Returns how many strokes a pattern of a plot or an export may have at most. If all patterns
/// together have too many, the largest ones become fills: those with more strokes than this.
double largest_pattern(std::vector<PatternCount> counts);

/// Estimates the work of drawing a hatch: returns how many lines take as long. The zoom doesn't
/// matter.
double weight_of(const Hatch& hatch, double unit_factor);

}  // namespace quv::hatch
