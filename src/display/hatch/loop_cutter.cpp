/*
 * Sorts the edges of the loops into horizontal rows and answers the queries from these rows. The
 * constructor chooses the number and height of the rows. `row` then maps a height to a row, both
 * for storing edges and for finding them. An edge is stored in each row it spans, so a query over
 * several rows may meet it more than once.
 */
#include "display/hatch/loop_cutter.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "model/geometry/geom.h"

namespace quv::hatch {

LoopCutter::LoopCutter(std::span<const Loop> loops, const BBox& area) {
    std::vector<Edge> edges;
    BBox range;
    for (const Loop& loop : loops) {
        for (std::size_t i = 0; i < loop.size(); ++i) {
            const P a = loop[i], b = loop[(i + 1) % loop.size()];
            if (!finite(a) || !finite(b) || a == b) continue;
            // Leaves out edges above, below and to the left of the area. They aren't needed,
            // because `is_inside` counts only edges to the right of a point.
            if (std::max(a.x, b.x) < area.min.x || std::max(a.y, b.y) < area.min.y ||
                std::min(a.y, b.y) > area.max.y) {
                continue;
            }
            edges.emplace_back(a, b);
            range.add(a);
            range.add(b);
        }
    }
    low_ = std::max(range.min.y, area.min.y);
    const double height = std::min(range.max.y, area.max.y) - low_;
    // The total height of all edges. It decides into how many horizontal rows the area is divided:
    // the lower the edges, the more rows.
    double heights = 0;
    for (const auto& [a, b] : edges) heights += std::min(std::abs(a.y - b.y), height);
    const auto count = static_cast<double>(edges.size());
    // 100 edges that each span a fiftieth of the height give 100 / 2 = 50 rows, more than the
    // square root, 10.
    const double rows = std::max(std::sqrt(count), heights > 0 ? count * height / heights : 1);
    rows_.resize(saturate<std::size_t>(std::clamp(std::ceil(rows), 1.0, 512.0)));
    // Without edges there is a single empty row, so the queries find nothing.
    if (edges.empty()) return;
    row_height_ = std::max(height / static_cast<double>(rows_.size()), 1e-12);
    for (const Edge& edge : edges) {
        const auto [low, high] = std::minmax({row(edge.first.y), row(edge.second.y)});
        for (std::size_t r = low; r <= high; ++r) rows_[r].push_back(edge);
    }
}

std::size_t LoopCutter::row(double y) const {
    return std::min(saturate<std::size_t>((y - low_) / row_height_), rows_.size() - 1);
}

bool LoopCutter::is_inside(P p) const {
    bool inside = false;
    for (const auto& [a, b] : rows_[row(p.y)]) {
        // The half-open test counts a corner once where the outline passes through its height.
        // Level edges fail it, so the division is never by zero.
        if ((p.y < a.y) != (p.y < b.y) && p.x < a.x + (b.x - a.x) * ((p.y - a.y) / (b.y - a.y))) {
            inside = !inside;
        }
    }
    return inside;
}

bool LoopCutter::may_cut(const BBox& box) const {
    const std::size_t last = row(box.max.y);
    for (std::size_t r = row(box.min.y); r <= last; ++r) {
        for (const auto& [a, b] : rows_[r]) {
            if (BBox::around(a, b).meets(box) && geom::segment_hits_box(a, b, box)) return true;
        }
    }
    return false;
}

std::vector<double> LoopCutter::cuts_of(P from, P to) const {
    std::vector<double> cuts{0, 1};
    const P way = to - from;
    const auto [low, high] = std::minmax({row(from.y), row(to.y)});
    for (std::size_t r = low; r <= high; ++r) {
        for (const auto& [a, b] : rows_[r]) {
            const double turn = cross(way, b - a);
            if (turn == 0) continue;
            // `t` is a share of the stroke and `v` one of the edge. The slack in `v` keeps a
            // stroke through a corner from slipping between two edges. `cut` skips the empty parts
            // that repeated cuts leave.
            const double t = cross(a - from, b - a) / turn, v = cross(a - from, way) / turn;
            if (t > 0 && t < 1 && v >= -1e-12 && v <= 1 + 1e-12) cuts.push_back(t);
        }
    }
    std::sort(cuts.begin(), cuts.end());
    return cuts;
}

}  // namespace quv::hatch
