#include <array>
#include <limits>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

Circle circle_on_diameter(P a, P b) { return {midpoint(a, b), distance(a, b) / 2}; }

Conversation circle_by_two_points() {
    Prompt ask_first = ask::point("Specify first end point of circle's diameter:");
    std::optional<P> first;
    while (!first) {
        Answer a = co_await ask_first;
        first = a.take_point();
    }
    Prompt ask_second = ask::point_from("Specify second end point of circle's diameter:", *first);
    ask_second.preview = [from = *first](P cursor) {
        return shown(circle_on_diameter(from, cursor));
    };
    std::optional<P> second;
    while (!second) {
        Answer a = co_await ask_second;
        second = a.take_point();
        if (second) a.edit().add_new_entity(circle_on_diameter(*first, *second));
    }
}

Conversation circle_by_three_points() {
    constexpr std::array texts{"Specify first point on circle:", "Specify second point on circle:"};
    std::vector<P> points;
    while (points.size() < 2) {
        Prompt next = ask::point(texts[points.size()]);
        if (!points.empty()) next.base = points.back();
        Answer a = co_await next;
        if (const auto point = a.take_point()) points.push_back(*point);
    }
    Prompt ask_third = ask::point_from("Specify third point on circle:", points[1]);
    ask_third.preview = [points](P cursor) {
        return shown(geom::circle_through_points(points[0], points[1], cursor));
    };
    for (;;) {
        Answer a = co_await ask_third;
        const auto third = a.take_point();
        if (!third) continue;
        if (const auto circle = geom::circle_through_points(points[0], points[1], *third)) {
            a.edit().add_new_entity(*circle);
            co_return;
        }
        a.refuse("Those points are in a line.");
    }
}

struct Tangent {
    P start, along;
    P picked;
};

/// Of the four circles that touch both lines, the one nearest to the picks.
Circle touching_circle(const Tangent& a, const Tangent& b, double radius) {
    Circle best{{}, radius};
    double least = std::numeric_limits<double>::infinity();
    for (double beside_a : {-radius, radius}) {
        for (double beside_b : {-radius, radius}) {
            const P on_a = a.start + left_of(a.along) * beside_a;
            const P on_b = b.start + left_of(b.along) * beside_b;
            const double way = cross(on_b - on_a, b.along) / cross(a.along, b.along);
            const P center = on_a + a.along * way;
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
    Prompt ask_line = ask::object("Select a tangent line near contact:");
    std::vector<Tangent> tangents;
    while (tangents.size() < 2) {
        Answer a = co_await ask_line;
        if (!a.object()) {
            a.refuse();
            continue;
        }
        const Entity* entity = a.document().entity(a.object()->index);
        const Line* line = entity ? entity->as<Line>() : nullptr;
        if (!line) {
            a.refuse("Select a straight line.");
            continue;
        }
        const P along = unit_towards(line->a, line->b);
        if (!tangents.empty() && std::abs(cross(tangents[0].along, along)) < 1e-10) {
            a.refuse("Choose a nonparallel line.");
        } else {
            tangents.push_back({line->a, along, a.object()->at});
        }
    }
    Prompt ask_radius = ask::number("Specify radius:");
    for (;;) {
        Answer a = co_await ask_radius;
        if (a.number() && *a.number() > 0) {
            a.edit().add_new_entity(touching_circle(tangents[0], tangents[1], *a.number()));
            co_return;
        }
        a.refuse();
    }
}

Conversation circle_around(P center) {
    bool by_diameter = false;
    for (;;) {
        Prompt next = ask::distance(by_diameter ? "Specify diameter of circle:"
                                                : "Specify radius of circle or");
        next.base = center;
        if (!by_diameter) next.options = {"Diameter"};
        const double share = by_diameter ? 0.5 : 1;
        next.preview = [center, share](P cursor) {
            return shown(Circle{center, distance(center, cursor) * share});
        };
        Answer a = co_await next;
        if (a.chose("Diameter")) {
            by_diameter = true;
        } else if (const auto size = a.take_distance(center)) {
            a.edit().add_new_entity(Circle{center, *size * share});
            co_return;
        }
    }
}

}  // namespace

Conversation circle(CommandStart) {
    Prompt next = ask::point("Specify center point for circle or");
    next.options = {"3P", "2P", "TTR"};
    for (;;) {
        Answer a = co_await next;
        if (a.chose("3P")) {
            a.continue_with(circle_by_three_points());
        } else if (a.chose("2P")) {
            a.continue_with(circle_by_two_points());
        } else if (a.chose("TTR")) {
            a.continue_with(circle_by_tangents());
        } else if (const auto center = a.take_point()) {
            a.continue_with(circle_around(*center));
        } else {
            continue;
        }
        co_return;
    }
}

}  // namespace quv::commands
