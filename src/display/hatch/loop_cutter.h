#pragma once

#include <span>
#include <utility>
#include <vector>

#include "display/hatch/hatch.h"

namespace quv::hatch {

/// Cuts short strokes at the loops of a hatch, and finds the parts inside. A point is inside if a
/// ray from it crosses an odd number of edges. Edges are stored in horizontal rows, so that a
/// stroke meets only edges at its height.
class LoopCutter {
  public:
    /// `area` is a box that contains all strokes to be cut.
    LoopCutter(std::span<const Loop> loops, const BBox& area);

    bool is_inside(P p) const;
    /// Whether an edge may pass through a box. If none does, the whole box lies either inside or
    /// outside.
    bool may_cut(const BBox& box) const;
    /// Calls `emit(from, to)` for each part of a stroke that lies inside.
    template <class Emit>
    void cut(P from, P to, const Emit& emit) const {
        const std::vector<double> cuts = cuts_of(from, to);
        const P way = to - from;
        for (std::size_t i = 1; i < cuts.size(); ++i) {
            if (cuts[i] - cuts[i - 1] < 1e-12) continue;
            if (!is_inside(from + way * ((cuts[i - 1] + cuts[i]) / 2))) continue;
            emit(from + way * cuts[i - 1], from + way * cuts[i]);
        }
    }

  private:
    using Edge = std::pair<P, P>;

    std::size_t row(double y) const;
    /// Returns where edges cross a stroke, as ascending shares of its length. Begins with 0 and
    /// ends with 1.
    std::vector<double> cuts_of(P from, P to) const;

    std::vector<std::vector<Edge>> rows_;
    double low_ = 0, row_height_ = 1;
};

}  // namespace quv::hatch
