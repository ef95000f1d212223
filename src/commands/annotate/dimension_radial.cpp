/*
 * Runs the questions for dimensions of arcs and circles, and keeps radius dimensions pointing at a
 * part of the circle that is really drawn. Each command picks an object, builds a Dim from it, and
 * hands place_dimension a build function that turns a cursor position into the finished dimension.
 * For a radius, arcs_measured collects the arcs once after the pick, and place_at_arc then
 * corrects each position against them. Arc length dimensions skip this step.
 */
#include <algorithm>
#include <cmath>

#include "commands/annotate/dimension.h"
#include "commands/conversations.h"
#include "model/geometry/geom.h"

// DIMRADIUS, DIMDIAMETER, DIMJOGGED and DIMARC: dimensions of arcs and circles.
namespace quv::commands {

// The entity has to be an Arc or a Circle, which the pick rules of the callers ensure; the arc is
// read unchecked if there is no circle.
Dim radial_dimension(const Entity& arc_or_circle, bool diameter) {
    const Circle* circle = arc_or_circle.as<Circle>();
    const Arc* arc = arc_or_circle.as<Arc>();
    return {.kind = diameter ? DimKind::Diameter : DimKind::Radius,
            .c = circle ? circle->c : arc->c,
            .r = circle ? circle->r : arc->r};
}

// Several arcs can share one centre and radius, and the dimension may end on any of them. An empty
// result means that every direction is fine: for a diameter, or when a full circle lies there too.
std::vector<Arc> arcs_measured(const Document& document, const Dim& dim) {
    if (dim.kind != DimKind::Radius) return {};
    const double tolerance = geom::point_tolerance({dim.c}, dim.r);
    const auto is_measured = [&](const auto* round) {
        return round && distance(round->c, dim.c) <= tolerance &&
               std::abs(round->r - dim.r) <= tolerance;
    };
    std::vector<Arc> arcs;
    for (const EntityIndex index : document.indices_matching([&](const Entity& entity) {
             return is_measured(entity.as<Arc>()) || is_measured(entity.as<Circle>());
         })) {
        const Arc* arc = document.entity(index)->as<Arc>();
        if (!arc) return {};
        arcs.push_back(*arc);
    }
    return arcs;
}

P place_at_arc(const Dim& radius, const std::vector<Arc>& arcs, P wanted) {
    const auto ends_on_any = [&](P way) {
        return std::ranges::any_of(arcs, [&](const Arc& arc) {
            constexpr double rounding = 1e-9;
            // Adding the rounding before the remainder keeps a direction just short of the arc's
            // start from becoming nearly a full turn. The doubled rounding below leaves the same
            // margin at the other end.
            const double turn = full_turn_remainder(direction(way) - arc.a1 + rounding);
            return turn <= sweep_between(arc.a1, arc.a2) + 2 * rounding;
        });
    };
    // Points from the wanted place through the centre to the opposite side.
    const P away = unit_towards(wanted, radius.c);
    if (arcs.empty() || ends_on_any(away * -1)) return wanted;
    if (!ends_on_any(away)) {
        std::vector<P> ends;
        for (const Arc& arc : arcs) ends.insert(ends.end(), {at_angle(arc.a1), at_angle(arc.a2)});
        // Neither side meets an arc, so the arc end closest in direction to the wanted place is
        // taken: its dot product with the opposite direction is the smallest.
        const P nearest = std::ranges::min(ends, {}, [&](P end) { return dot(end, away); });
        return radius.c + nearest * distance(radius.c, wanted);
    }
    // The returned location is near the beginning of the dimension line, but far enough from the
    // centre to define a direction.
    const double begin = dot(radius.jog.value_or(radius.c) - radius.c, away);
    // With radius 10 and no jog, this is 1 from the centre; a jog 4 along the way gives 4, and one
    // 20 along gives 9.
    return radius.c + away * std::clamp(begin, 0.1 * radius.r, 0.9 * radius.r);
}

Conversation dim_radius(CommandStart start) {
    Prompt next = ask::object("Select arc or circle:")
                      .that_is({pick::a<Arc, Circle>("Pick an arc or circle.")});
    Answer a = co_await next;
    Dim dim = radial_dimension(a.entity(), start.name == "DIMDIAMETER");
    const std::vector<Arc> arcs = arcs_measured(a.document(), dim);
    auto build = [&](P at) {
        dim.loc = place_at_arc(dim, arcs, at);
        return dim;
    };
    next = ask::point("Specify dimension line location:");
    co_await place_dimension(next, build);
}

Conversation dim_jogged(CommandStart) {
    Prompt next = ask::object("Select arc or circle:")
                      .that_is({pick::a<Arc, Circle>("Pick an arc or circle.")})
                      .enter_ends();
    Answer a = co_await next;
    Dim dim = radial_dimension(a.entity(), false);
    const std::vector<Arc> arcs = arcs_measured(a.document(), dim);
    next = ask::point("Specify center location override:").enter_ends();
    // Has to be set before build runs, since place_at_arc reads it.
    dim.jog = (co_await next).point();
    auto build = [&](P at) {
        dim.loc = place_at_arc(dim, arcs, at);
        return dim;
    };
    next = ask::point("Specify dimension line location:").enter_ends();
    co_await place_dimension(next, build);
}

Conversation dim_arc(CommandStart) {
    Prompt next =
        ask::object("Select arc segment:").that_is({pick::a<Arc>("Pick an arc.")}).enter_ends();
    Answer a = co_await next;
    const Arc arc = *a.entity().as<Arc>();
    auto build = [&](P at) {
        // The distance is at least a fifth of the arc's radius: for radius 10, a point 1 from the
        // centre counts as 2.
        return Dim{.kind = DimKind::Angular,
                   .c = arc.c,
                   .r = std::max(distance(arc.c, at), 0.2 * arc.r),
                   .a1 = arc.a1,
                   .a2 = arc.a2,
                   .l1 = arc.r,
                   .l2 = arc.r,
                   .arclen = true,
                   .ar = arc.r};
    };
    next = ask::point("Specify arc length dimension location:").enter_ends();
    co_await place_dimension(next, build);
}

}  // namespace quv::commands
