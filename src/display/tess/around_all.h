#pragma once

#include <algorithm>
#include <vector>

#include "base/tasks.h"
#include "model/point.h"

namespace quv::tess {

/// Returns the box around `count` items, calculated on all cores. Calls `box_of(i, known)` for the
/// box of each item. `known` is a box around some of the other items. If an item lies inside
/// `known`, `box_of` may return an empty box for it.
template <class BoxOf>
BBox around_all(std::size_t count, const BoxOf& box_of) {
    constexpr std::size_t run = 4096;
    std::vector<BBox> parts((count + run - 1) / run);
    tasks::for_each_index(parts.size(), [&](std::size_t part) {
        const std::size_t end = std::min((part + 1) * run, count);
        for (std::size_t i = part * run; i < end; ++i) parts[part].add(box_of(i, parts[part]));
    });
    BBox all;
    for (const BBox& part : parts) all.add(part);
    return all;
}

}  // namespace quv::tess
