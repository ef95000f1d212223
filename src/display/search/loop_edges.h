#pragma once

#include "display/hatch/hatch.h"
#include "display/search/lines.h"
#include "model/geometry/box_index.h"

namespace quv::hatch {

/// Tells what lies along a loop, which can have a hundred thousand corners. It refers
/// to the loop.
class LoopEdges {
  public:
    explicit LoopEdges(const Loop& loop);

    const BBox& box() const { return box_; }
    /// How far a point is from the loop; infinite when that is more than `within`.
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
