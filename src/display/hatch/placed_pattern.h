#pragma once

#include "display/hatch/line_family.h"

namespace quv::hatch {

/// The pattern of one hatch with the place, size and angle that it has in the drawing.
class PlacedPattern {
  public:
    PlacedPattern(const Hatch& hatch, double unit_factor);

    /// Returns the largest size of a pixel at which the strokes can still be told apart.
    double coarsest_pixel() const;
    /// Estimates how many strokes the pattern has within the loops. `area` is the size of the area
    /// within the loops. `window` is a rectangle of the drawing: if it is given, only strokes
    /// inside it count.
    double strokes_in(std::span<const Loop> loops, const std::optional<BBox>& window,
                      double area) const;
    /// Returns the strokes within the loops; nothing if there are too many. `window` is a rectangle
    /// of the drawing: if it is given, strokes outside of it may be left out.
    std::optional<PatternStrokes> draw(std::span<const Loop> loops,
                                       const std::optional<BBox>& window, double dot_size) const;

  private:
    BBox seen_part(std::span<const Loop> loops, const std::optional<BBox>& window) const;
    bool draw_tiles(std::span<const Loop> loops, const std::optional<BBox>& window,
                    PatternStrokes& out) const;
    double items_in_tile() const;

    PatternFrame frame_;
    std::vector<LineFamily> families_;
    const PatternTile* tile_ = nullptr;
};

}  // namespace quv::hatch
