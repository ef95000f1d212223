/*
 * Defines the tests that decide which objects a command accepts, and applies them in two ways.
 * `picked_object` checks a single pick and explains a refusal, while `is_of_kind` just answers yes
 * or no and passes over the lock test.
 */
#include "commands/pick_rules.h"

#include <algorithm>

#include "model/geometry/path.h"

namespace quv {
namespace pick {
namespace {

bool on_unlocked_layer(const Document& document, const Entity& entity) {
    return !document.layer_of(entity).locked;
}
// A polyline needs at least two points, because a single point has no course to follow.
bool is_path(const Document&, const Entity& entity) {
    const Pline* pline = entity.as<Pline>();
    return entity.as<Line>() || entity.as<Circle>() || entity.as<Arc>() ||
           (pline && pline->pts.size() > 1);
}
// Rules out closed shapes and nothing else: a text passes, too. To be sure of an open path,
// combine it with `has_path`.
bool is_open(const Document&, const Entity& entity) {
    const Pline* pline = entity.as<Pline>();
    return !entity.as<Circle>() && !(pline && pline->closed);
}
bool is_finite(const Document&, const Entity& entity) { return !entity.is_construction_line(); }
bool has_finite_path(const Document& document, const Entity& entity) {
    return is_finite(document, entity) && is_path(document, entity);
}
// `is_path` knows neither ellipses nor splines, so these count if they can be sampled into a path.
bool is_course(const Document& document, const Entity& entity) {
    if (entity.as<Ellipse>() || entity.as<Spline>()) {
        return path::from_entity_sampled(entity).has_value();
    }
    return has_finite_path(document, entity);
}

}  // namespace

const PickRule unlocked{on_unlocked_layer, "That object is on a locked layer."};
const PickRule has_path{is_path, "Pick a line, arc, circle or polyline."};
const PickRule has_length{has_finite_path, has_path.refusal};
const PickRule open_path{is_open, "Pick an open path."};
const PickRule can_be_trimmed{is_finite, "Use a construction line as a cutting edge."};
const PickRule can_be_extended{is_finite, "Use a construction line as a boundary."};
const PickRule can_be_offset{is_course,
                             "Choose a finite line, arc, polyline, circle, ellipse or spline."};

}  // namespace pick

Result<const Entity*> picked_object(const Document& document, EntityIndex index,
                                    const std::vector<PickRule>& rules) {
    const Entity* entity = document.entity(index);
    if (!entity) return Failure{std::string(nothing_there)};
    // The order of the rules decides the message. With `unlocked` before `has_path`, a text on a
    // locked layer is refused because of its layer.
    for (const PickRule& rule : rules) {
        if (!rule.met(document, *entity)) return Failure{std::string(rule.refusal)};
    }
    return entity;
}

bool is_of_kind(const Document& document, const Entity& entity, std::span<const PickRule> rules) {
    return std::ranges::all_of(rules, [&](const PickRule& rule) {
        // Compares the test function and not the message, so a rule with the same test and another
        // text is ignored as well. An empty list accepts the object.
        return rule.met == pick::unlocked.met || rule.met(document, entity);
    });
}

}  // namespace quv
