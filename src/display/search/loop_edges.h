#pragma once

#include "display/hatch/hatch.h"
#include "display/search/lines.h"
#include "model/geometry/box_index.h"

namespace quv::hatch {

/// Finds the edges of a loop near a place. Uses an index, because a loop can have a hundred
/// thousand corners. The loop must live at least as long as this object.
class LoopEdges {
  public:
    explicit LoopEdges(const Loop& loop);

    const BBox& box() const { return box_; }
    /// Returns the distance of a point from the loop. Returns infinity if the distance is greater
    /// than `within`.
    double away(P point, double within) const;
    bool near(const Segment& segment, double within) const;

  private:
    template <class Test>
    bool any_near(const BBox& box, double within, const Test& test) const;

    const Loop& loop_;
    BBox box_;
    BoxIndex index_;
};

}  // namespace quv::hatch
