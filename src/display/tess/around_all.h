#pragma once

#include <algorithm>
#include <vector>

#include "base/tasks.h"
#include "model/point.h"

namespace quv::tess {

/// Returns the box around the boxes of `count` items, found on all cores. Calls `box_of(i, known)`
/// for each item, where `known` is a box around some of the others. An item that lies within
/// `known` needs no box of its own.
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
