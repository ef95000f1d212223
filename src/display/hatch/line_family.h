#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "display/hatch/hatch.h"
#include "display/hatch/strokes.h"

namespace quv::hatch {

/// From pattern units to the drawing.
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

/// Whether there are numbers for all the steps from `first` to `last`.
bool countable(double first, double last);

/// The lines of one family, cut at the loops of a hatch. Every line is a row: it
/// holds where the loops' edges cross it, and between each pair of those is inside.
class LineFamily {
  public:
    LineFamily(const PatternLine& line, const PatternFrame& frame);

    bool draws() const { return std::abs(step_.y) >= 1e-12; }
    /// The largest pixel at which lines and dashes stand apart.
    double coarsest_pixel() const;
    /// About how many fill loops of this area: as many lines as `draw` makes, or rather
    /// too many dashes.
    double strokes_in(std::span<const Loop> loops, const std::optional<BBox>& window,
                      double area) const;

    /// False when there are too many lines or strokes.
    bool draw(std::span<const Loop> loops, const std::optional<BBox>& window,
              PatternStrokes& out) const;

  private:
    /// A row and the place on it, from the family's base along the lines.
    using Crossing = std::pair<double, double>;
    struct Range {
        double from, to;
    };

    P at(double row, double t) const {
        return base_ + along_ * t + left_of(along_) * (row * step_.y);
    }
    /// Rows between lines have fractions.
    P place(P p) const { return {dot(p - base_, along_), cross(along_, p - base_) / step_.y}; }
    double strokes_in_period() const;
    Range rows_in(const BBox& box) const;
    Range part_in(const BBox& box, double row) const;
    bool collect(std::span<const Loop> loops, const std::optional<BBox>& window,
                 std::vector<Crossing>& crossings) const;
    /// Between two crossings of a row.
    bool draw_part(const Crossing& begin, const Crossing& end, const std::optional<BBox>& window,
                   Strokes& out) const;
    bool draw_dashes(double row, Range part, Strokes& out) const;

    P along_, base_, step_;
    std::vector<double> dashes_;
    double period_ = 0;
};

}  // namespace quv::hatch
