#pragma once

#include <span>
#include <utility>
#include <vector>

#include "display/hatch/hatch.h"

namespace quv::hatch {

/// Cuts short strokes at the loops of a hatch: between them, by the even-odd
/// rule, is inside. It knows the edges by their height.
class LoopCutter {
  public:
    /// For strokes that lie in this box.
    LoopCutter(std::span<const Loop> loops, const BBox& area);

    bool is_inside(P p) const;
    /// Whether an edge may pass through a box; when none does, the box lies
    /// inside as a whole or not at all.
    bool may_cut(const BBox& box) const;
    /// Hands out the parts of a stroke that lie inside.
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
    /// Shares of the way at which edges cross it, ascending, with both its ends.
    std::vector<double> cuts_of(P from, P to) const;

    std::vector<std::vector<Edge>> rows_;
    double low_ = 0, row_height_ = 1;
};

}  // namespace quv::hatch
