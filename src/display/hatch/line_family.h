#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "display/hatch/hatch.h"
#include "display/hatch/strokes.h"

namespace quv::hatch {

/// The place, size and angle of a hatch pattern in the drawing. Converts points from pattern units
/// to the drawing and back.
struct PatternFrame {
    P origin;
    double scale;
    double angle;
    Affine place;

    PatternFrame(P origin_, double scale_, double angle_)
        : origin(origin_), scale(scale_), angle(angle_) {
        place = Affine::move(origin) * Affine::rotate({}, angle) * Affine::scale({}, scale);
    }
    P to_pattern(P p) const { return Affine::rotate({}, -angle)(p - origin) * (1 / scale); }
};

/// Whether it is possible to count from `first` to `last` in steps of 1. With very large numbers,
/// it isn't, because adding 1 is lost in rounding.
bool countable(double first, double last);

/// Draws one family of parallel lines within the loops of a hatch. The lines are numbered, and are
/// called rows. A row enters the hatch at the first edge that it crosses, leaves it at the second
/// one, and so on. For example, a row that crosses edges at 2, 5, 7 and 9 is drawn from 2 to 5 and
/// from 7 to 9.
class LineFamily {
  public:
    LineFamily(const PatternLine& line, const PatternFrame& frame);

    bool draws() const { return std::abs(step_.y) >= 1e-12; }
    /// Returns the largest size of a pixel at which the pattern can be drawn. With larger pixels,
    /// neighbouring lines, or the dashes of a line, would merge.
    double coarsest_pixel() const;
    /// Estimates how many strokes `draw` makes within the loops, the outlines of a hatch. `area` is
    /// the size of the hatched area. The estimate for dashes is usually a little too high.
    double strokes_in(std::span<const Loop> loops, const std::optional<BBox>& window,
                      double area) const;

    /// Draws the lines within the loops, the outlines of a hatch. `window` is a rectangle of the
    /// drawing: if it is given, lines and dashes outside of it may be left out. Returns false if
    /// there are too many lines or strokes.
    bool draw(std::span<const Loop> loops, const std::optional<BBox>& window,
              PatternStrokes& out) const;

  private:
    /// The point where an edge of a loop crosses a row: the number of the row, and the distance
    /// along the row from `base_`.
    using Crossing = std::pair<double, double>;
    struct Range {
        double from, to;
    };

    P at(double row, double t) const {
        return base_ + along_ * t + left_of(along_) * (row * step_.y);
    }
    /// Converts a point to coordinates of the pattern: x is the distance along the rows, and y the
    /// number of the row. Halfway between the rows 2 and 3, y is 2.5.
    P row_coordinates(P p) const {
        return {dot(p - base_, along_), cross(along_, p - base_) / step_.y};
    }
    double strokes_in_period() const;
    Range rows_in(const BBox& box) const;
    Range part_in(const BBox& box, double row) const;
    bool collect(std::span<const Loop> loops, const std::optional<BBox>& window,
                 std::vector<Crossing>& crossings) const;
    /// Draws one line of the pattern between two points where it crosses edges of the loops.
    bool draw_part(const Crossing& begin, const Crossing& end, const std::optional<BBox>& window,
                   Strokes& out) const;
    bool draw_dashes(double row, Range part, Strokes& out) const;

    P along_, base_, step_;
    std::vector<double> dashes_;
    double period_ = 0;
};

}  // namespace quv::hatch
