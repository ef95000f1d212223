#include <cmath>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// Returns the arc around `center` from `start` to the direction of `end`. The point `end` need not
/// lie on the circle.
std::optional<Arc> arc_around(P center, P start, P end, bool clockwise = false) {
    const double radius = distance(center, start);
    if (radius < 1e-10 || distance(center, end) < 1e-10) return {};
    const double from = direction(start - center), to = direction(end - center);
    return clockwise ? Arc{center, radius, to, from} : Arc{center, radius, from, to};
}

std::optional<Arc> by_angle(P center, P start, double degrees) {
    if (std::abs(degrees) <= 1e-9 || std::abs(degrees) >= 360) return {};
    const double end = direction(start - center) + degrees * pi / 180;
    return arc_around(center, start, center + at_angle(end) * distance(center, start), degrees < 0);
}

/// Returns the arc from `start` to `end` with the given radius. If the radius is negative, the
/// centre lies to the right of the line from `start` to `end`.
std::optional<Arc> by_radius(P start, P end, double radius) {
    const double half = distance(start, end) / 2, room = std::abs(radius) - half;
    // No arc exists if the radius is less than half the distance between the two points. A half
    // circle has exactly this radius, and a rounding error may make it slightly smaller, so this is
    // allowed.
    if (!(room >= -geom::point_tolerance({start, end}))) return {};
    const double away =
        std::copysign(std::sqrt(std::max(room * (std::abs(radius) + half), 0.0)), radius);
    const P center = midpoint(start, end) + left_of(unit_towards(start, end)) * away;
    return arc_around(center, start, end);
}

std::optional<Arc> by_tangent(P start, P end, P towards) {
    const P normal = left_of(unit_towards(start, towards));
    const P way = end - start;
    const double twice = 2 * dot(way, normal);
    if (std::abs(twice) < 1e-12) return {};
    return arc_around(start + normal * (dot(way, way) / twice), start, end, twice < 0);
}

constexpr std::string_view invalid = "Invalid arc definition.";

/// An arc that is complete except for one value, which is a point or a number, such as the radius.
/// `through` returns the arc for a given point, and `with_number` the arc for a given number.
struct Draft {
    P start;
    std::function<std::optional<Arc>(P)> through;
    std::function<std::optional<Arc>(double)> with_number;
};

/// Asks for the last point of an arc, or for the number that completes it, such as its radius. Adds
/// the arc to the drawing. If the user chooses an option instead, adds nothing and returns the
/// option.
Talk<std::string_view> complete(Draft& draft, Prompt& next) {
    next.refusal = invalid;
    next.preview = [&](P cursor) {
        const auto arc = draft.through(cursor);
        return arc ? preview_shapes(*arc) : preview_shapes(Line{draft.start, cursor});
    };
    for (;;) {
        Answer a = co_await next;
        if (!a.option().empty()) co_return a.option();
        const auto arc = a.is_number() ? draft.with_number(a.number()) : draft.through(a.point());
        if (arc) {
            a.edit().add_new_entity(*arc);
            co_return {};
        }
        a.refuse(invalid);
    }
}

Conversation arc_from(P start, P center) {
    Draft draft{start, [=](P end) { return arc_around(center, start, end); },
                [=](double degrees) { return by_angle(center, start, degrees); }};
    Prompt next = ask::point("Specify end point or", {"Angle"}).from(center).to(Goal::Axis);
    const std::string_view chosen = co_await complete(draft, next);
    if (chosen.empty()) co_return;
    next = ask::number("Specify included angle in degrees:").from(center).to(Goal::Axis).or_click();
    co_await complete(draft, next);
}

Conversation arc_between(P start, P end) {
    Draft draft{start, [=](P last) { return geom::arc_through_points(start, end, last); },
                [=](double radius) { return by_radius(start, end, radius); }};
    Prompt next =
        ask::option("Choose an option", {"Radius", "Direction"}).to(Goal::Curve).or_click();
    const std::string_view chosen = co_await complete(draft, next);
    if (chosen.empty()) co_return;
    next = ask::number("Specify radius:").to(Goal::Curve).or_click();
    if (chosen == "Direction") {
        next = ask::point("Specify tangent direction:").from(start);
        draft.through = [=](P towards) { return by_tangent(start, end, towards); };
    }
    co_await complete(draft, next);
}

Conversation arc_through(P start, P second) {
    Draft draft{start, [=](P end) { return geom::arc_through_points(start, second, end); }, {}};
    Prompt next = ask::point("Specify end point:").from(second).to(Goal::Curve);
    co_await complete(draft, next);
}

Conversation center_first() {
    const P center = co_await ask_point("Specify center:");
    Prompt next =
        ask::point("Specify start point or", {"Center"}).from(center).to(Goal::Axis).above(1e-10);
    Answer a = co_await next;
    if (a.chose("Center")) co_return co_await center_first();
    co_await arc_from(a.point(), center);
}

}  // namespace

Conversation arc(CommandStart) {
    Prompt next = ask::point("Specify start point or", {"Center"}).to(Goal::Curve);
    Answer a = co_await next;
    if (a.chose("Center")) co_return co_await center_first();
    const P start = a.point();

    next = ask::point("Specify second point or", {"Center", "End"})
               .from(start)
               .to(Goal::Curve)
               .above(1e-10, bad_input)
               .else_say(invalid);
    next.preview = [start](P cursor) { return preview_shapes(Line{start, cursor}); };
    a = co_await next;
    if (a.is_point()) co_return co_await arc_through(start, a.point());
    next.options.clear();
    if (a.chose("Center")) {
        next.text = "Specify center:";
        next.goal = Goal::Line;
        a = co_await next;
        co_await arc_from(start, a.point());
    } else {
        next.text = "Specify end point:";
        next.goal = Goal::Axis;
        a = co_await next;
        co_await arc_between(start, a.point());
    }
}

}  // namespace quv::commands
