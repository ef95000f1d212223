#pragma once

#include <algorithm>
#include <vector>

#include "model/geometry/path.h"

namespace quv::path {

/// Boxes over the segments of a path, over runs of them, over runs of those …, so that
/// long paths need not compare every segment with every other.
class SegmentBoxes {
  public:
    explicit SegmentBoxes(const Path& path) {
        levels_.emplace_back();
        for (const PathSeg& segment : path.segs) levels_[0].push_back(reach(segment));
        while (levels_.back().size() > run) {
            const std::vector<BBox>& below = levels_.back();
            std::vector<BBox> runs((below.size() + run - 1) / run);
            for (std::size_t i = 0; i < below.size(); ++i) runs[i / run].add(below[i]);
            levels_.push_back(std::move(runs));
        }
    }

    /// Calls `visit(i)` for the segments that may be within a distance of this one, in
    /// order, until it says no. Whether it never did.
    template <class Visit>
    bool near(const PathSeg& segment, double distance, const Visit& visit) const {
        const BBox box = reach(segment);
        return !box.valid() ||
               look(levels_.size() - 1, 0, levels_.back().size(), box, distance, visit);
    }

  private:
    static constexpr std::size_t run = 16;

    /// The box of a segment and of everything that counts as touching it.
    static BBox reach(const PathSeg& segment) {
        const BBox box = bounds(segment);
        return box.grown(1e-6 + 1e-8 * (box.width() + box.height()));
    }
    static bool within(const BBox& a, const BBox& b, double distance) {
        const double x = std::max({0.0, a.min.x - b.max.x, b.min.x - a.max.x});
        const double y = std::max({0.0, a.min.y - b.max.y, b.min.y - a.max.y});
        return x * x + y * y <= distance * distance;
    }
    template <class Visit>
    bool look(std::size_t level, std::size_t first, std::size_t last, const BBox& box,
              double distance, const Visit& visit) const {
        for (std::size_t i = first; i < last; ++i) {
            if (!within(levels_[level][i], box, distance)) continue;
            if (level == 0) {
                if (!visit(i)) return false;
                continue;
            }
            const std::size_t end = std::min((i + 1) * run, levels_[level - 1].size());
            if (!look(level - 1, i * run, end, box, distance, visit)) return false;
        }
        return true;
    }

    std::vector<std::vector<BBox>> levels_;  // the segments first
};

}  // namespace quv::path
