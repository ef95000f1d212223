#include "display/scene/state.h"

// Finds the entities that may lie in a rectangle.
namespace quv {
namespace {

/// Whether one of the two diagonals of `box` may run through the rectangle. The box must meet the
/// rectangle.
bool near_diagonal(const BBox& box, const BBox& rectangle) {
    const P way = box.max - box.min, half = (rectangle.max - rectangle.min) * 0.5;
    const P to = rectangle.center() - box.min, across{to.x * way.y, to.y * way.x};
    const double reach = way.x * half.y + way.y * half.x;
    return std::abs(across.x - across.y) <= reach ||
           std::abs(way.x * way.y - across.x - across.y) <= reach;
}

}  // namespace

void Scene::query(const BBox& rectangle, const Visit& visit, Sought sought) const {
    const State& s = *state_;
    const auto visit_outline = [&](EntityIndex slot) {
        const std::uint16_t marks = s.marks[slot];
        const bool elsewhere = marks & State::Long || (marks & State::Slanting &&
                                                       !near_diagonal(s.bounds[slot], rectangle));
        return elsewhere || visit(slot);
    };
    switch (sought) {
        case Sought::Boxes:
            if (!s.index.query(rectangle, visit)) return;
            break;
        case Sought::Outlines:
            if (!s.long_outlines.query(rectangle, visit)) return;
            if (!s.index.query(rectangle, visit_outline)) return;
            break;
        case Sought::Centers:
            s.centers.query(rectangle, visit);
            return;
    }
    // Construction lines are endless, so each may run through the rectangle. The index knows only
    // the box around the two points that define such a line.
    for (const EntityIndex slot : s.construction_lines) {
        if (!s.bounds[slot].meets(rectangle) && !visit(slot)) return;
    }
}

void Scene::query_visible(const Document& document, KindFilter filter, const BBox& rectangle,
                          const Visit& visit, Sought sought) const {
    const auto visit_visible = [&](EntityIndex slot) {
        const Entity* entity = document.entity(slot);
        const bool asked = entity && !filtered_out(*entity, filter) && document.is_visible(*entity);
        if (!asked || (sought == Sought::Outlines && !runs_through(*entity, rectangle)))
            return true;
        return visit(slot);
    };
    query(rectangle, visit_visible, sought);
}

const StyleContext& Scene::styles(const Document& document, DisplayToggles toggles) const {
    return state_->styles(document, toggles);
}

const std::set<EntityIndex>& Scene::construction_lines() const {
    return state_->construction_lines;
}

const std::set<EntityIndex>& Scene::wipeouts() const { return state_->wipeouts; }

std::int32_t Scene::order_above_wipeouts() const { return state_->order_above_wipeouts; }

}  // namespace quv
