#pragma once

#include <span>
#include <utility>
#include <vector>

#include "display/hatch/hatch.h"

namespace quv::hatch {

/// Cuts short strokes at the loops of a hatch, and finds the parts inside the hatch. A point is
/// inside if a ray from it crosses an odd number of edges. The edges are sorted into horizontal
/// rows. So a stroke is compared only with edges at its own height.
class LoopCutter {
  public:
    /// `area` is a box that contains all strokes to be cut.
    LoopCutter(std::span<const Loop> loops, const BBox& area);

    bool is_inside(P p) const;
    /// Whether an edge may run through a box. If none does, the whole box lies either inside or
    /// outside the hatch.
    bool may_cut(const BBox& box) const;
    /// Calls `emit(from, to)` for each part of a stroke that lies inside the hatch.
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
    /// Returns the places where edges cross a stroke, as shares of its length in ascending order.
    /// The list always begins with 0 and ends with 1.
    std::vector<double> cuts_of(P from, P to) const;

    std::vector<std::vector<Edge>> rows_;
    double low_ = 0, row_height_ = 1;
};

}  // namespace quv::hatch
