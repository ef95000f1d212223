/*
 * Collects the key points of the selected objects as grips and finds the one nearest to a point.
 * The list is cached by the space's moment, so repeated searches can share it.
 */
#include "app/pointer/grips.h"

#include "model/geometry/geom.h"

namespace quv {

namespace {

std::vector<Grip> find_grips(const Space& space) {
    constexpr std::size_t most_objects = 300, most_grips = 4000;
    std::vector<Grip> grips;
    if (space.selection.size() > most_objects) return grips;
    for (const EntityIndex index : space.selection.indices()) {
        const Entity* entity = space.doc.entity(index);
        if (!entity) continue;
        const std::vector<P> points = geom::entity_key_points(entity->geom);
        for (std::size_t i = 0; i < points.size() && grips.size() < most_grips; ++i) {
            grips.push_back({index, i, points[i]});
        }
    }
    return grips;
}

}  // namespace

const std::vector<Grip>& Grips::of(const Space& space) {
    return grips_.get(space.moment(), [&] { return find_grips(space); });
}

std::optional<Grip> Grips::nearest(const Space& space, P at, double reach) {
    std::optional<Grip> best;
    for (const Grip& grip : of(space)) {
        // The larger offset counts, so the reach is a square: with a reach of 5, offsets of 4 and
        // 5 still hit.
        const double away = std::max(std::abs(grip.at.x - at.x), std::abs(grip.at.y - at.y));
        if (away > reach) continue;
        // Narrows the reach to the best grip so far; at equal distance the later one wins.
        reach = away;
        best = grip;
    }
    return best;
}

}  // namespace quv
