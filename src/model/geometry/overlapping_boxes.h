#pragma once

#include <algorithm>
#include <atomic>
#include <span>
#include <vector>

#include "base/tasks.h"
#include "model/geometry/box_index.h"
#include "model/geometry/raw_vector.h"

namespace quv {

/// Finds the neighbours of many objects. Each object has a bounding box, and a number that is
/// called its item. Two items are neighbours if their boxes overlap or touch, and if `accept(item,
/// neighbour)` returns true.
///
/// The constructor searches on all cores and stores up to 7 neighbours for each item. If an item
/// has more neighbours, `visit` searches again. So that this doesn't take too long, all these later
/// searches together may examine only a limited number of boxes. Once this limit is reached,
/// `visit` ends without having found all neighbours, and returns false.
template <class Accept>
class OverlappingBoxes {
  public:
    /// Finds the neighbours of each of the `items` in `index`. `boxes[item]` is the box of an item.
    /// `items`, `index` and `boxes` must exist as long as this object.
    OverlappingBoxes(std::span<const std::uint32_t> items, const BoxIndex& index,
                     std::span<const BBox> boxes, Accept accept)
        : items_(items), index_(index), boxes_(boxes), accept_(accept) {
        looks_ = 1'000'000 + 100 * static_cast<std::int64_t>(items.size());
        few_.resize(items.size());
        const auto look_at = [&](std::size_t i) {
            Few& few = few_[i];
            few.count = 0;
            index_.query(boxes_[items_[i]], [&](std::uint32_t other) {
                if (!accept_(items_[i], other)) return true;
                if (few.count < most) few.others[few.count] = other;
                return ++few.count <= most;
            });
        };
        tasks::for_each_index(items.size(), look_at, 256);
    }
    /// Calls `visit(neighbour)` for each neighbour of the item `items[place]`, until `visit`
    /// returns false. Returns false if the search was given up because it took too long.
    template <class Visit>
    bool visit(std::size_t place, const Visit& visit) const {
        const Few& few = few_[place];
        if (few.count <= most) {
            (void)std::all_of(few.others, few.others + few.count, visit);
            return true;
        }
        const std::int64_t time = looks_.load(std::memory_order_relaxed);
        std::int64_t looks = 0;
        index_.query(boxes_[items_[place]], [&](std::uint32_t other) {
            return ++looks < time && (!accept_(items_[place], other) || visit(other));
        });
        looks_.fetch_sub(looks, std::memory_order_relaxed);
        return looks < time;
    }

  private:
    static constexpr std::uint32_t most = 7;
    struct Few {
        std::uint32_t count;
        std::uint32_t others[most];
    };
    std::span<const std::uint32_t> items_;
    const BoxIndex& index_;
    std::span<const BBox> boxes_;
    Accept accept_;
    RawVector<Few> few_;
    mutable std::atomic<std::int64_t> looks_;
};

}  // namespace quv
