#pragma once

#include "display/hatch/line_family.h"

namespace quv::hatch {

/// The pattern of one hatch as it lies in the drawing.
class PlacedPattern {
  public:
    PlacedPattern(const Hatch& hatch, double unit_factor);

    /// The largest pixel at which its strokes can be told apart.
    double coarsest_pixel() const;
    /// About how many strokes it has inside the loops, of which the window shows this area.
    double strokes_in(std::span<const Loop> loops, const std::optional<BBox>& window,
                      double area) const;
    /// What it draws inside the loops, at least as far as the window shows it;
    /// nothing when that is too much.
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
