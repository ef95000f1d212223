/*
 * Keeps a list of hatch loops to which picked areas are added or from which they are taken. A loop
 * is recognised by the course it follows, not by equal vertices, so the same outline is found
 * again even if it was divided into other segments.
 */
#include "display/hatch/area_list.h"

#include <algorithm>
#include <cmath>

#include "display/hatch/loop_edges.h"

namespace quv::hatch {
namespace {

/// Whether two loops run the same way, however closely each was looked at.
bool same_course(const Loop& a, const Loop& b) {
    const BBox box = box_of(a), other = box_of(b);
    // A loop 100 wide and 40 high may deviate by 0.2.
    const double tolerance = 2e-3 * std::max(box.width(), box.height());
    if (!box.grown(tolerance).contains(other) || !other.grown(tolerance).contains(box))
        return false;
    const auto along = [&](const Loop& loop, const Loop& course) {
        const LoopEdges edges(course);
        return std::ranges::all_of(loop, [&](P corner) { return edges.near(corner, tolerance); });
    };
    // Both directions are needed: all corners of one loop can lie on the other while the other
    // bulges out between them.
    return along(a, b) && along(b, a);
}

std::optional<std::size_t> find(std::span<const Loop> loops, const Loop& loop) {
    const auto place =
        std::ranges::find_if(loops, [&](const Loop& held) { return same_course(held, loop); });
    if (place == loops.end()) return {};
    return static_cast<std::size_t>(place - loops.begin());
}

}  // namespace

bool is_included(std::span<const Loop> loops, const AddedArea& area, P point) {
    // The first loop stands for the whole area, so `area.loops` must not be empty.
    return point_in_loops(loops, point) && find(loops, area.loops.front());
}

void add_area(std::vector<Loop>& loops, const AddedArea& area) {
    for (const Loop& loop : area.loops) {
        // A selected area whose loop is already held changes nothing, which keeps duplicates out
        // of the list.
        const auto held = find(loops, loop);
        if (!held) {
            loops.push_back(loop);
        } else if (!area.selected) {
            loops.erase(loops.begin() + static_cast<std::ptrdiff_t>(*held));
        }
    }
}

}  // namespace quv::hatch
