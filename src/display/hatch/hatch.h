#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "display/sink.h"
#include "model/geom_kinds.h"

// Hatch areas, patterns and fills.
namespace quv::hatch {

using Loop = std::vector<P>;
BBox box_of(const Loop& loop);
/// Without the corners where nothing turns.
Loop straightened(const Loop& loop, double tolerance);

double net_area(std::span<const Loop> loops);
/// By the even-odd rule over all loops.
bool point_in_loops(std::span<const Loop> loops, P point);
/// The smallest loop around a point.
std::optional<std::size_t> loop_at_point(std::span<const Loop> loops, P point);
/// That loop and those directly inside it; none when there is none.
std::vector<std::size_t> area_at_point(std::span<const Loop> loops, P point);

struct Triangle {
    P a, b, c;
};
/// Fills each area without its islands. Bears touching holes, repeated points and
/// loops that cross themselves or others; never throws and always ends.
std::vector<Triangle> triangulate_fill(std::span<const Loop> loops);
/// A place well inside of what they fill.
P place_inside(std::span<const Loop> loops);

/// One family of parallel lines of a pattern, in pattern units.
struct PatternLine {
    double angle;  // degrees
    P origin;
    P offset;                    // along and across the line, to its neighbour
    std::vector<double> dashes;  // positive drawn, negative left out, 0 a dot
};
/// A drawing that is repeated in rows and columns.
struct PatternTile {
    std::vector<std::pair<P, P>> segments;
    std::vector<P> dots;
    double width = 1, height = 1;
    double row_shift = 0;  // of each row against the one below
};
struct Pattern {
    std::string name;
    std::string description;
    std::vector<PatternLine> lines;
    std::optional<PatternTile> tile;
    bool metric = false;  // its numbers are drawing units, not inches
};
const std::vector<Pattern>& patterns();
/// By name, ASCII letters without regard to case; null when there is none.
const Pattern* find_pattern(std::string_view name);
/// The lines that a hatch shows for a name. "ANSI31" takes the place of an unknown one, and
/// of "SOLID", which has none.
const Pattern& drawn_pattern(std::string_view name);

/// How the two colours of a gradient lie.
struct Gradient {
    enum class Form : std::uint8_t { Linear, Cylinder, Spherical, Hemispherical, Curved };
    std::string_view name;
    Form form;
    bool from_first;  // the first colour is where it begins
};
/// By name in capitals; null when there is none.
std::span<const Gradient> gradients();
const Gradient* find_gradient(std::string_view name);

/// The mix of two colours, channel by channel.
ColorWord mixed(ColorWord from, ColorWord to, double share);

/// Colours that change evenly where a frame of their own has its 0 to 1: along its x axis, or in
/// circles around its origin.
struct ColorRamp {
    Affine frame;  // from there to the area
    bool round = false;
    double begin = 0;               // where the first colour ends, in place of 0
    std::vector<ColorWord> colors;  // two or more, with the same way between all of them
};

/// The colours of a gradient hatch over its area.
class GradientField {
  public:
    GradientField(const Hatch& hatch, ColorWord color);
    ColorWord color_at(P point) const;
    ColorWord color_in_middle() const { return color_at(middle_); }
    ColorRamp ramp() const;
    /// As a reference with this colour shows it.
    GradientField placed(const Affine& placement, ColorWord reference) const;

    /// Without colours of its own, a gradient that is by block begins with that of the
    /// reference. The rest of each colour is always the same one.
    bool begins_by_block() const { return by_block_; }
    float share_of_reference(P point) const;
    ColorWord rest() const { return rest_; }

    /// Whether the colours of a triangle that doesn't cross the crease follow from those of
    /// its corners.
    bool is_even() const { return !round_; }
    /// On which side of the line a point lies where the colours turn back; 0 without one.
    double beside_crease(P point) const { return returns_ ? in_frame(point).x - 0.5 : 0; }

    friend bool operator==(const GradientField&, const GradientField&) = default;

  private:
    void lay(const Hatch& hatch, Gradient::Form form);
    P in_frame(P point) const;
    /// How much of the way between both colours lies behind a point.
    double share_at(P point) const;

    bool by_block_ = false;
    double start_share_ = 0, end_share_ = 0;  // of the reference's colour
    ColorWord rest_ = 0;
    ColorWord start_ = 0, end_ = 0;
    P middle_;
    // As in a `ColorRamp`.
    Affine frame_;
    bool round_ = false;
    bool returns_ = false;  // to the first colour, from the middle on
    double begin_ = 0;
};

/// Whether it draws the lines of a pattern, perhaps on a ground.
inline bool has_lines(const Hatch& hatch) {
    return hatch.htype == HatchType::Pattern || hatch.htype == HatchType::User;
}

/// Whether it fills its areas: what lies below doesn't show between its lines.
inline bool fills(const Hatch& hatch) { return !has_lines(hatch) || hatch.bg; }

/// What its own transparency leaves of a hatch, up to 1.
double opacity(const Hatch& hatch);
/// Of the fill that a pattern becomes where its lines are too many.
inline constexpr double opacity_of_dense_lines = 0.35;

/// Draws a hatch: background, fill or pattern lines, as `DisplaySink::patterns`
/// asks. `show_transparency` says whether the hatch's own transparency counts.
void tessellate_hatch(const Hatch& hatch, double unit_factor, double tolerance, ColorWord color,
                      DisplaySink& sink, bool show_transparency);

/// About how many strokes its pattern has, as far as a window shows it; none for a fill,
/// nor where it is too dense for this size of a pixel.
double stroke_count(const Hatch& hatch, double unit_factor, double pixel = 0,
                    const std::optional<BBox>& window = {});
struct PatternCount {
    double strokes, times;  // how often the hatch is shown
    PatternCount(double strokes_, double times_ = 1) : strokes(strokes_), times(times_) {}
};
/// What the patterns of a whole output may draw. Of patterns with more strokes together,
/// the largest give way: those above the result.
double largest_pattern(std::vector<PatternCount> counts);

/// About how many lines take as long to draw, however closely one looks.
double weight_of(const Hatch& hatch, double unit_factor);

}  // namespace quv::hatch
