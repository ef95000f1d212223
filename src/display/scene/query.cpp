#include "display/scene/state.h"

// Which entities may lie in a rectangle.
namespace quv {

void Scene::query(const BBox& rectangle, const Visit& visit) const {
    const State& s = *state_;
    if (!s.index.query(rectangle, visit)) return;
    // Construction lines reach everywhere; the index knows those that have their
    // two points near.
    for (const EntityIndex slot : s.construction_lines) {
        if (!s.bounds[slot].meets(rectangle) && !visit(slot)) return;
    }
}

void Scene::query_visible(const Document& document, KindFilter filter, const BBox& rectangle,
                          const Visit& visit) const {
    query(rectangle, [&](EntityIndex slot) {
        const Entity* entity = document.entity(slot);
        const bool asked = entity && !filtered_out(*entity, filter) && document.is_visible(*entity);
        return !asked || visit(slot);
    });
}

void Scene::query_annotation(const BBox& rectangle, const Visit& visit) const {
    state_->annotations.query(rectangle, visit);
}

const StyleContext& Scene::styles(const Document& document, DisplayToggles toggles) const {
    return state_->styles(document, toggles);
}

const std::set<EntityIndex>& Scene::construction_lines() const {
    return state_->construction_lines;
}

std::int32_t Scene::order_above_covers() const { return state_->order_above_covers; }

}  // namespace quv
