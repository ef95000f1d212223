#pragma once

#include <algorithm>
#include <vector>

#include "model/geometry/path.h"

namespace quv::path {

/// A tree of bounding boxes over the segments of a path. The lowest level has a box for each
/// segment. Each box of a higher level encloses 16 boxes of the level below. So the segments of a
/// long path that are near another segment are found without looking at each.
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

    /// Calls `visit(i)` for each segment i that may be within `distance` of the given segment, in
    /// ascending order, until `visit` returns false. Returns false in that case, else true.
    template <class Visit>
    bool near(const PathSeg& segment, double distance, const Visit& visit) const {
        const BBox box = reach(segment);
        return !box.valid() ||
               look(levels_.size() - 1, 0, levels_.back().size(), box, distance, visit);
    }

  private:
    static constexpr std::size_t run = 16;

    /// Returns the bounding box of a segment. The box is slightly enlarged, because two segments
    /// count as touching even if there is a tiny gap between them.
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

    /// The boxes of each level. `levels_[0]` has a box for each segment, and `levels_[1]` a box
    /// around every 16 of these.
    std::vector<std::vector<BBox>> levels_;
};

}  // namespace quv::path
