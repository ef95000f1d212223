#pragma once

#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "model/entity.h"
#include "model/geometry/box_index.h"

namespace quv {

/// Polylines and splines of many points, by the places through which they run. Thousands
/// of contour lines can have a place in their boxes, while few of them pass there.
class LongOutlines {
  public:
    static bool is_long(const Entity& entity);

    using Entities = std::function<const Entity&(std::uint32_t item)>;
    void load(std::span<const std::uint32_t> items, const Entities& entities);
    /// Follows a change; of other objects only that they are none.
    void put(std::uint32_t item, const Entity* entity);

    /// Calls `visit(item)` once for each that runs through the rectangle or close by it,
    /// until it returns false; whether it never did.
    template <class Visit>
    bool query(const BBox& rectangle, Visit&& visit) const {
        std::unordered_set<std::uint32_t> seen;
        return index_.query(rectangle, [&](std::uint32_t item) {
            return !seen.insert(item).second || visit(item);
        });
    }

  private:
    BoxIndex index_;
    std::unordered_map<std::uint32_t, std::vector<BBox>> runs_;  // as the index holds them
};

}  // namespace quv
