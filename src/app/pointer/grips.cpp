#include "app/pointer/grips.h"

#include "model/geometry/geom.h"

namespace quv {

namespace {

std::vector<Grip> find_grips(const Drawing& drawing) {
    constexpr std::size_t most_objects = 300, most_grips = 4000;
    std::vector<Grip> grips;
    if (drawing.selection.size() > most_objects) return grips;
    for (const EntityIndex index : drawing.selection.indices()) {
        const Entity* entity = drawing.doc.entity(index);
        if (!entity) continue;
        const std::vector<P> points = geom::entity_key_points(entity->geom);
        for (std::size_t i = 0; i < points.size() && grips.size() < most_grips; ++i) {
            grips.push_back({index, i, points[i]});
        }
    }
    return grips;
}

}  // namespace

const std::vector<Grip>& Grips::of(const Drawing& drawing) {
    return grips_.get(drawing.moment(), [&] { return find_grips(drawing); });
}

std::optional<Grip> Grips::nearest(const Drawing& drawing, P at, double reach) {
    std::optional<Grip> best;
    for (const Grip& grip : of(drawing)) {
        const double away = std::max(std::abs(grip.at.x - at.x), std::abs(grip.at.y - at.y));
        if (away > reach) continue;
        reach = away;
        best = grip;
    }
    return best;
}

}  // namespace quv
