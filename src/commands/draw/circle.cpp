/*
 * Draws one circle, defined by a centre and a radius or diameter, by two or three points, or by a
 * radius and two lines to touch. The command asks the first question and hands over to the helper
 * for the chosen way, which asks the rest. The circle is added through the edit of the last
 * answer, so leaving earlier adds nothing to the drawing.
 */
#include <limits>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

Circle circle_on_diameter(P a, P b) { return {midpoint(a, b), distance(a, b) / 2}; }

Conversation circle_by_two_points() {
    const P first = co_await ask_point("Specify first end point of circle's diameter:");
    Prompt next = ask::point("Specify second end point of circle's diameter:")
                      .from(first)
                      .to(Goal::Axis)
                      .above(1e-12, "Points must be distinct.");
    next.preview = [first](P cursor) { return preview_shapes(circle_on_diameter(first, cursor)); };
    Answer a = co_await next;
    a.edit().add_new_entity(circle_on_diameter(first, a.point()));
}

Conversation circle_by_three_points() {
    Prompt next = ask::point("Specify first point on circle:").to(Goal::Curve);
    const P first = (co_await next).point();
    next = ask::point("Specify second point on circle:").from(first).to(Goal::Curve);
    const P second = (co_await next).point();
    next = ask::point("Specify third point on circle:").from(second).to(Goal::Curve);
    next.preview = [=](P cursor) {
        return preview_shapes(geom::circle_through_points(first, second, cursor));
    };
    // A refused third point keeps the first two, so only the last question is asked again.
    for (;;) {
        Answer a = co_await next;
        if (const auto circle = geom::circle_through_points(first, second, a.point())) {
            a.edit().add_new_entity(*circle);
            co_return;
        }
        a.refuse("Those points are in a line.");
    }
}

// A picked line: a point on it, its unit direction, and the place where the user picked it.
struct Tangent {
    P start, along;
    P picked;
};

/// Returns a circle with the given radius that touches both lines. Of the four possible circles,
/// returns the one that is nearest to the picked points on the lines.
Circle touching_circle(const Tangent& a, const Tangent& b, double radius) {
    Circle best{{}, radius};
    double least = std::numeric_limits<double>::infinity();
    // The centre lies at the distance `radius` from both lines, so it is a crossing of the two
    // lines after each is shifted by `radius` to one side. For the x and y axes and radius 2, the
    // crossings are (2, 2), (2, -2), (-2, 2) and (-2, -2).
    for (double beside_a : {-radius, radius}) {
        for (double beside_b : {-radius, radius}) {
            const P on_a = a.start + left_of(a.along) * beside_a;
            const P on_b = b.start + left_of(b.along) * beside_b;
            // The division needs lines that are not parallel, which circle_by_tangents ensures.
            const double way = cross(on_b - on_a, b.along) / cross(a.along, b.along);
            const P center = on_a + a.along * way;
            // With picks at (5, 0) and (0, 5), the centre (2, 2) gives about 7.2 and (-2, -2)
            // about 14.6, so (2, 2) is preferred.
            const double away = distance(center, a.picked) + distance(center, b.picked);
            if (away < least) {
                least = away;
                best.c = center;
            }
        }
    }
    return best;
}

Conversation circle_by_tangents() {
    Prompt next = ask::object("Select a tangent line near contact:")
                      .that_is({pick::a<Line>("Select a straight line.")});
    std::vector<Tangent> tangents;
    while (tangents.size() < 2) {
        Answer a = co_await next;
        const Line& line = *a.entity().as<Line>();
        const P along = unit_towards(line.a, line.b);
        // The cross product of two unit vectors is the sine of the angle between them, so this
        // also refuses the same line picked twice.
        if (!tangents.empty() && std::abs(cross(tangents[0].along, along)) < 1e-10) {
            a.refuse("Choose a nonparallel line.");
        } else {
            tangents.push_back({line.a, along, a.object().at});
        }
    }
    Prompt ask_radius = ask::number("Specify radius:").above(0);
    Answer a = co_await ask_radius;
    a.edit().add_new_entity(touching_circle(tangents[0], tangents[1], a.number()));
}

Conversation circle_around(P center) {
    double share = 1;  // radius divided by the typed length: 0.5 for a diameter
    Prompt next =
        ask::distance("Specify radius of circle or", {"Diameter"}).from(center).to(Goal::Curve);
    // Captures `share` by reference, so the preview follows when Diameter changes it below. A
    // typed diameter of 10 then gives the radius 5.
    next.preview = [&](P cursor) {
        return preview_shapes(Circle{center, distance(center, cursor) * share});
    };
    Answer a = co_await next;
    if (a.chose("Diameter")) {
        share = 0.5;
        next.text = "Specify diameter of circle:";
        next.options.clear();
        a = co_await next;
    }
    a.edit().add_new_entity(Circle{center, a.length() * share});
}

}  // namespace

Conversation circle(CommandStart) {
    Prompt next = ask::point("Specify center point for circle or", {"3P", "2P", "TTR"});
    Answer a = co_await next;
    if (a.chose("3P")) co_return co_await circle_by_three_points();
    if (a.chose("2P")) co_return co_await circle_by_two_points();
    if (a.chose("TTR")) co_return co_await circle_by_tangents();
    co_await circle_around(a.point());
}

}  // namespace quv::commands
