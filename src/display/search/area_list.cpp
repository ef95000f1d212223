#include "display/search/area_list.h"

#include <algorithm>
#include <cmath>

#include "display/search/loop_edges.h"
#include "model/geometry/spatial_order.h"

namespace quv::hatch {
namespace {

/// How far from each other loops may run that are one and the same.
double tolerance_for(const BBox& box) { return 2e-3 * std::max(box.width(), box.height()); }

/// Whether two loops run the same way, however closely each was looked at.
bool same_course(const Loop& a, const Loop& b) {
    const BBox box = box_of(a), other = box_of(b);
    const double tolerance = tolerance_for(box);
    if (!box.grown(tolerance).contains(other) || !other.grown(tolerance).contains(box))
        return false;
    const auto along = [&](const Loop& loop, const Loop& course) {
        const LoopEdges edges(course);
        return std::ranges::all_of(loop, [&](P corner) { return edges.near(corner, tolerance); });
    };
    return along(a, b) && along(b, a);
}

}  // namespace

bool is_included(std::span<const Loop> loops, const AddedArea& area, P point) {
    return point_in_loops(loops, point) && std::ranges::any_of(loops, [&](const Loop& held) {
               return same_course(held, area.loops.front());
           });
}

void add_area(std::vector<Loop>& loops, const AddedArea& area) {
    // A whole town may be the islands of one area.
    std::vector<BBox> boxes;
    for (const Loop& loop : loops) boxes.push_back(box_of(loop));
    BoxIndex places = index_over(boxes);
    for (const Loop& loop : area.loops) {
        const BBox box = box_of(loop);
        std::optional<std::uint32_t> held;
        places.query(box.grown(tolerance_for(box)), [&](std::uint32_t i) {
            if ((!held || i < *held) && same_course(loops[i], loop)) held = i;
            return true;
        });
        if (!held) {
            places.insert(box, static_cast<std::uint32_t>(loops.size()));
            boxes.push_back(box);
            loops.push_back(loop);
        } else if (!area.selected) {
            places.remove(boxes[*held], *held);
            loops[*held].clear();
        }
    }
    std::erase_if(loops, [](const Loop& loop) { return loop.empty(); });
}

}  // namespace quv::hatch
