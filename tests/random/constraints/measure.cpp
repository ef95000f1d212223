/*
 * Measures objects with plain vector geometry. takes() compares the types of the objects with the
 * rule, and fits() adds the check that the needed directions exist. misses() and strays() then
 * return lengths in drawing units, so that a tolerance for points can judge them; an error of
 * direction becomes a length through the length of the line. The functions keep no state, and
 * misses() relies on objects that takes() accepts.
 */
#include "measure.h"

#include <algorithm>
#include <cmath>

#include "base/json.h"
#include "model/geometry/geom.h"

namespace quv::random_constraints {
namespace {

using constraints::Rule;

// `end` matters just for lines. An entity that is neither a line, a circle nor a point must not
// get here; takes() sorts it out before.
P place_of(const Entity& entity, bool end) {
    if (const Line* line = entity.as<Line>()) return end ? line->b : line->a;
    const Circle* circle = entity.as<Circle>();
    return circle ? circle->c : entity.as<Point>()->p;
}

// Divides by the length, so callers have to rule out lines of length 0 first.
P way(const Line& line) { return (line.b - line.a) * (1 / distance(line.a, line.b)); }

/// Returns the factor by which a measurement beside the line `guide` is less exact than one on it.
/// The direction of a short line has rounding errors, and their effect grows with the distance
/// `reach` from the line.
double uncertainty(const Line& guide, double reach) {
    // A guide of length 2 and a reach of 100 give 50; a reach shorter than the guide gives 1.
    return std::max(1.0, reach / distance(guide.a, guide.b));
}

/// Returns the point of a line that stays in place when a constraint turns the line or changes its
/// length: the midpoint of a line that is endless both ways, and the start of any other line.
P anchor(const Entity& entity) {
    const Line& line = *entity.as<Line>();
    const Json* endless = entity.props.find("constructionRay");
    return endless && !endless->get<bool>() ? midpoint(line.a, line.b) : line.a;
}

// Returns the largest distance between matching key points. Shapes of different types have no
// matching points, so they count as infinitely far apart.
double apart(const Geom& one, const Geom& other) {
    const auto points = geom::entity_key_points(one), others = geom::entity_key_points(other);
    double away = 0;
    if (one.index() != other.index() || points.size() != others.size()) return INFINITY;
    for (std::size_t i = 0; i < points.size(); ++i) {
        away = std::max(away, distance(points[i], others[i]));
    }
    return away;
}

}  // namespace

bool takes(const BoundConstraint& bound) {
    // An endless line has no ends that could lie on something, so it is turned down here, though
    // Parallel, Angular and Tangent accept it.
    const auto has_place = [](const Entity* entity) {
        return entity && !entity->is_construction_line() &&
               (entity->as<Line>() || entity->as<Circle>() || entity->as<Point>());
    };
    const Entity& target = *bound.target;
    switch (bound.constraint.rule) {
        case Rule::Coincident:
            return has_place(bound.source) && has_place(&target);
        case Rule::Parallel:
        case Rule::Angular:
            return bound.source && bound.source->as<Line>() && target.as<Line>();
        case Rule::Tangent:
            return bound.source && bound.source->as<Line>() && target.as<Circle>();
        case Rule::Linear:
            return target.as<Line>() && !target.is_construction_line();
        case Rule::Radius:
            return target.as<Circle>() || target.as<Arc>();
    }
    return false;
}

bool fits(const BoundConstraint& bound) {
    const Rule rule = bound.constraint.rule;
    // Without a line there is nothing to check, so a circle passes as the target of Tangent.
    const auto has_direction = [](const Entity* entity) {
        const Line* line = entity ? entity->as<Line>() : nullptr;
        return !line || distance(line->a, line->b) > 1e-10;
    };
    if (!takes(bound)) return false;
    return rule == Rule::Coincident || rule == Rule::Linear ||
           (has_direction(bound.source) && has_direction(bound.target));
}

double misses(const BoundConstraint& bound) {
    const auto& [constraint, target, source] = bound;
    const Line* line = target->as<Line>();
    const Line* guide = source ? source->as<Line>() : nullptr;
    switch (constraint.rule) {
        case Rule::Coincident:
            return distance(place_of(*target, constraint.target_end),
                            place_of(*source, constraint.source_end));
        case Rule::Parallel:
        case Rule::Angular: {
            const P wanted = Affine::rotate({}, constraint.value * pi / 180)(way(*guide));
            const double length = distance(line->a, line->b);
            // The difference of two unit vectors is nearly the angle in radians: 0.001 on a line
            // of length 50 puts its end 0.05 away.
            return distance(way(*line), wanted) * length / uncertainty(*guide, length);
        }
        case Rule::Tangent: {
            const Circle& circle = *target->as<Circle>();
            // The cross product with a unit vector is the signed distance of the center from the
            // guide. The sign of the value chooses the side: with radius 5 and a negative value, a
            // center at +5 misses by 10.
            const double aside = cross(way(*guide), circle.c - guide->a);
            return std::abs(aside - std::copysign(circle.r, constraint.value)) /
                   uncertainty(*guide, distance(guide->a, circle.c));
        }
        case Rule::Linear:
            return std::abs(distance(line->a, line->b) - constraint.value);
        case Rule::Radius: {
            const Arc* arc = target->as<Arc>();
            return std::abs((arc ? arc->r : target->as<Circle>()->r) - constraint.value);
        }
    }
    return INFINITY;
}

double strays(const Entity& object, const Entity& edited, const std::vector<BoundConstraint>& own) {
    if (own.empty() || object.kind() != edited.kind()) return apart(object.geom, edited.geom);
    const auto find = [&](Rule rule) {
        const auto found = std::ranges::find(
            own, rule, [](const BoundConstraint& bound) { return bound.constraint.rule; });
        return found == own.end() ? nullptr : &*found;
    };
    const auto has = [&](Rule rule) { return find(rule) != nullptr; };
    double away = 0;
    const auto add = [&](bool is_free, double more) {
        if (is_free) away = std::max(away, std::abs(more));
    };
    if (const Line* line = object.as<Line>()) {
        const Line& before = *edited.as<Line>();
        const double length = distance(line->a, line->b);
        // Length, direction and place are compared one by one, so that a constraint of one doesn't
        // hide a change of the others.
        add(!has(Rule::Linear), length - distance(before.a, before.b));
        const bool has_direction = distance(before.a, before.b) > 1e-9;
        add(has_direction && !has(Rule::Parallel) && !has(Rule::Angular),
            distance(way(*line), way(before)) * length);
        add(!has(Rule::Coincident), distance(anchor(object), anchor(edited)));
    } else if (const Circle* circle = object.as<Circle>()) {
        const Circle& before = *edited.as<Circle>();
        add(!has(Rule::Radius), circle->r - before.r);
        const P moved = circle->c - before.c;
        if (const BoundConstraint* touching = find(Rule::Tangent); touching && fits(*touching)) {
            const Line& guide = *touching->source->as<Line>();
            // A tangent circle may move across the guide to touch it, but not along it.
            add(true, dot(moved, way(guide)) / uncertainty(guide, distance(guide.a, before.c)));
        }
        add(!has(Rule::Coincident) && !has(Rule::Tangent), length(moved));
    } else if (const Arc* arc = object.as<Arc>()) {
        const Arc& before = *edited.as<Arc>();
        add(true, distance(arc->c, before.c));
        // An angle times the radius is a length along the arc, comparable to the other distances.
        add(true, (arc->a1 - before.a1) * arc->r);
        add(true, (arc->a2 - before.a2) * arc->r);
        add(!has(Rule::Radius), arc->r - before.r);
    } else if (const Point* point = object.as<Point>()) {
        add(!has(Rule::Coincident), distance(point->p, edited.as<Point>()->p));
    }
    return away;
}

}  // namespace quv::random_constraints
