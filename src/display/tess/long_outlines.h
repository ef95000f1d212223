#pragma once

#include <functional>
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "model/entity.h"
#include "model/geometry/box_index.h"

namespace quv {

/// Finds long polylines and splines that run through a rectangle. Their bounding boxes say too
/// little: a point may lie in the boxes of thousands of contour lines, although few of them pass
/// near it. So each outline is divided into runs of a few segments, and each run has a box of its
/// own.
class LongOutlines {
  public:
    static bool is_long(const Entity& entity);

    using Entities = std::function<const Entity&(std::uint32_t item)>;
    void load(std::span<const std::uint32_t> items, const Entities& entities);
    /// Updates the index after a change of an entity. `entity` is null if the entity was erased. An
    /// entity that isn't long any more is removed from the index.
    void put(std::uint32_t item, const Entity* entity);

    /// Calls `visit(item)` once for each long polyline or spline that runs through `rectangle` or
    /// close to it. Stops if `visit` returns false, and then returns false itself. Otherwise
    /// returns true.
    template <class Visit>
    bool query(const BBox& rectangle, Visit&& visit) const {
        std::unordered_set<std::uint32_t> seen;
        return index_.query(rectangle, [&](std::uint32_t item) {
            return !seen.insert(item).second || visit(item);
        });
    }

  private:
    BoxIndex index_;
    /// The boxes of each outline: one around each run of a few successive segments.
    std::unordered_map<std::uint32_t, std::vector<BBox>> runs_;
};

}  // namespace quv
