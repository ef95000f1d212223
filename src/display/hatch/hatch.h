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
/// Returns a loop without needless vertices. These are vertices that are at most `tolerance` away
/// from a straight line between the remaining ones.
Loop straightened(const Loop& loop, double tolerance);

double net_area(std::span<const Loop> loops);
/// Whether a point lies inside an odd number of loops. Only such points are filled, so a loop
/// within another loop is a hole.
bool point_in_loops(std::span<const Loop> loops, P point);
/// Returns the index of the smallest loop around a point; nothing if no loop contains it.
std::optional<std::size_t> loop_at_point(std::span<const Loop> loops, P point);
/// Returns the indices of the smallest loop around a point and of the loops directly inside this
/// loop. Returns an empty list if no loop contains the point.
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
    double row_shift = 0;  // how far each row is shifted against the row below
};
struct Pattern {
    std::string name;
    std::string description;
    std::vector<PatternLine> lines;
    std::optional<PatternTile> tile;
    bool metric = false;  // whether the pattern is defined in drawing units, not in inches
};
const std::vector<Pattern>& patterns();
/// Returns the pattern with this name, in upper or lower case; null if there is none.
const Pattern* find_pattern(std::string_view name);
/// Returns the pattern that a hatch with this pattern name shows. Returns ANSI31 for an unknown
/// name, and for "SOLID", which has no lines.
const Pattern& drawn_pattern(std::string_view name);

/// A kind of gradient, such as "SPHERICAL". It says how two colours are distributed over the area
/// of a hatch.
struct Gradient {
    enum class Form : std::uint8_t { Linear, Cylinder, Spherical, Hemispherical, Curved };
    std::string_view name;
    Form form;
    bool from_first;  // true: goes from the hatch's first colour to its second; false: the reverse
};
std::span<const Gradient> gradients();
/// Returns the gradient with this name, which must be in capitals; null if there is none.
const Gradient* find_gradient(std::string_view name);

/// Returns a mix of two colours, in which `to` has this share: 0 gives `from`, 1 gives `to`.
ColorWord mixed(ColorWord from, ColorWord to, double share);

/// A gradient in the form that PDF and SVG files use. It has coordinates of its own, the frame. The
/// colours change evenly from x = 0 to x = 1 in the frame. If the gradient is round, they change
/// from the origin of the frame outwards, up to the distance 1.
struct ColorRamp {
    Affine frame;        // transform from the gradient's own coordinates to the drawing
    bool round = false;  // whether the colours form circles around the origin
    /// Where the colours begin to change, in the gradient's own coordinates. This is an x; in a
    /// round gradient, it is the distance from the origin.
    double begin = 0;
    std::vector<ColorWord> colors;  // at least two colours, at equal distances
};

/// The gradient of one hatch. Tells its colour at every point.
class GradientField {
  public:
    GradientField(const Hatch& hatch, ColorWord color);
    ColorWord color_at(P point) const;
    ColorWord color_in_middle() const { return color_at(middle_); }
    ColorRamp ramp() const;
    /// Returns the gradient as it looks in a block reference with this placement and colour.
    GradientField placed(const Affine& placement, ColorWord reference) const;

    /// Whether one of the gradient's two colours is "by block", so that it comes from the block
    /// reference that shows the hatch. `share_of_reference` returns how much of this colour the
    /// gradient has at a point, from 0 to 1. `rest` returns the gradient's other colour.
    bool begins_by_block() const { return by_block_; }
    float share_of_reference(P point) const;
    ColorWord rest() const { return rest_; }

    /// Whether the colours change evenly in one direction, as in a linear gradient. Then even a
    /// large triangle can be filled by blending the colours of its corners. Some of these gradients
    /// change from the first colour to the second and back again. The line at which they turn back
    /// is the crease, and a triangle must not cross it.
    bool is_even() const { return !round_; }
    /// Tells on which side of the crease a point lies. The crease is the line in the middle of a
    /// gradient at which its colours turn back to the first one. Returns a positive number on one
    /// side and a negative number on the other. Returns 0 on the crease, and for a gradient without
    /// a crease.
    double beside_crease(P point) const { return returns_ ? in_frame(point).x - 0.5 : 0; }

    friend bool operator==(const GradientField&, const GradientField&) = default;

  private:
    void place_frame(const Hatch& hatch, Gradient::Form form);
    P in_frame(P point) const;
    /// Returns how far the gradient has changed from `start_` to `end_` at a point, from 0 to 1.
    double share_at(P point) const;

    bool by_block_ = false;
    /// How much of the block reference's colour the gradient has where it starts and where it ends,
    /// from 0 to 1. Only used if `by_block_` is true.
    double start_share_ = 0, end_share_ = 0;
    ColorWord rest_ = 0;
    ColorWord start_ = 0, end_ = 0;
    P middle_;
    Affine frame_;          // transform from the gradient's own coordinates to the drawing
    bool round_ = false;    // whether the colours form circles around the origin
    bool returns_ = false;  // whether the colours change back to the first one after the middle
    /// Where the colours begin to change, in the gradient's own coordinates. This is an x; in a
    /// round gradient, it is the distance from the origin.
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

/// Draws a hatch: its background colour, and its fill or the lines of its pattern.
/// `DisplaySink::patterns` says how finely patterns are drawn. `show_transparency` says whether the
/// hatch's own transparency counts.
void tessellate_hatch(const Hatch& hatch, double unit_factor, double tolerance, ColorWord color,
                      DisplaySink& sink, bool show_transparency);

/// Estimates how many strokes the pattern of a hatch has. `window` is a rectangle of the drawing:
/// if it is given, only strokes inside it count. Returns 0 for a fill, and for a pattern that is
/// too dense for this size of a pixel.
double stroke_count(const Hatch& hatch, double unit_factor, double pixel = 0,
                    const std::optional<BBox>& window = {});
/// The number of strokes in the pattern of one hatch. If the hatch lies in a block, the drawing may
/// show it many times.
struct PatternCount {
    double strokes, occurrences;  // strokes of the hatch, and how often it is shown
    PatternCount(double strokes_, double occurrences_ = 1)
        : strokes(strokes_), occurrences(occurrences_) {}
};
/// Returns the largest number of strokes that a single pattern may have in a plot or an export.
/// Patterns with more strokes become fills, so that all patterns together don't have too many.
double largest_pattern(std::vector<PatternCount> counts);

/// Estimates how long it takes to draw a hatch. Returns the number of lines that take equally long.
/// The result doesn't depend on the zoom.
double weight_of(const Hatch& hatch, double unit_factor);

}  // namespace quv::hatch
