#include <algorithm>
#include <cmath>

#include "commands/annotate/dimension.h"
#include "commands/conversations.h"
#include "commands/modify/corners.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// One side of an angle. `angle` is its direction. `reach` is the distance from the vertex to the
/// end of the measured object on this side.
struct Side {
    double angle, reach;
};
/// The possible angles at one vertex. The user chooses one by the location of the dimension. Each
/// angle goes counter-clockwise from its first side to its second one.
struct Angles {
    P vertex;
    std::vector<std::pair<Side, Side>> choice;
};

/// Returns the dimension of the angle in which the location `at` lies. If only one angle is
/// possible, as for an arc, `at` may lie anywhere.
std::optional<Dim> angular(const Angles& angles, P at) {
    const double towards = direction(at - angles.vertex);
    for (const auto& [from, to] : angles.choice) {
        const double way = full_turn_remainder(towards - from.angle);
        const bool inside = way <= sweep_between(from.angle, to.angle) + 1e-12;
        if (!inside && angles.choice.size() > 1) continue;
        return Dim{.kind = DimKind::Angular,
                   .c = angles.vertex,
                   .r = std::max(distance(angles.vertex, at), 1e-9),
                   .a1 = from.angle,
                   .a2 = to.angle,
                   .l1 = from.reach,
                   .l2 = to.reach};
    }
    return {};
}

double turn_towards(P from, P to) { return full_turn_remainder(direction(to - from)); }

/// Returns the two angles between two sides with the same vertex. Together, they make a full turn.
Angles both_ways(P vertex, Side one, Side other) { return {vertex, {{one, other}, {other, one}}}; }

/// Whether two lines are parallel within rounding errors. The allowed angle is larger for short
/// lines, because rounding errors turn them more.
bool are_parallel(const Line& one, const Line& other) {
    const P way1 = one.b - one.a, way2 = other.b - other.a;
    const double tolerance = geom::point_tolerance({one.a, one.b, other.a, other.b});
    return std::abs(cross(way1, way2)) <= tolerance * (length(way1) + length(way2));
}

/// Returns the four angles around the point where two lines cross. The lines are extended if they
/// don't reach this point.
std::optional<Angles> around_crossing(const Line& one, const Line& other) {
    const auto vertex = are_parallel(one, other) ? std::nullopt : geom::crossing(one, other);
    if (!vertex) return {};
    const auto side = [&](const Line& line, double forwards) {
        const P way = unit_towards(line.a, line.b) * forwards;
        const double reach = std::max(dot(line.a - *vertex, way), dot(line.b - *vertex, way));
        return Side{full_turn_remainder(direction(way)), reach > 0 ? reach : 0.0};
    };
    Angles angles{*vertex, {}};
    for (const Side& first : {side(one, 1), side(one, -1)}) {
        for (const Side& second : {side(other, 1), side(other, -1)}) {
            const bool turns_left = full_turn_remainder(second.angle - first.angle) < pi;
            angles.choice.emplace_back(turns_left ? first : second, turns_left ? second : first);
        }
    }
    return angles;
}

// --- the questions after the first object ----------------------------------------

Conversation ask_corner(Angles& angles) {
    Prompt next = ask::point("Specify angle vertex:").enter_ends();
    const P vertex = (co_await next).point();
    next = ask::point("Specify first angle endpoint:").from(vertex).enter_ends();
    const P first = (co_await next).point();
    next = ask::point("Specify second angle endpoint:").from(vertex).enter_ends();
    const P second = (co_await next).point();
    angles = both_ways(vertex, {turn_towards(vertex, first), distance(vertex, first)},
                       {turn_towards(vertex, second), distance(vertex, second)});
}

Conversation ask_other_end(Angles& angles, Circle circle, P picked) {
    Prompt next = ask::point("Specify second angle endpoint:").from(circle.c).enter_ends();
    const P second = (co_await next).point();
    angles = both_ways(circle.c, {turn_towards(circle.c, picked), circle.r},
                       {turn_towards(circle.c, second), circle.r});
}

Conversation ask_other_line(Angles& angles, Line first) {
    Prompt next =
        ask::object("Select second line:").that_is({pick::a<Line>("Pick a line.")}).enter_ends();
    for (;;) {
        Answer a = co_await next;
        const auto found = around_crossing(first, *a.entity().as<Line>());
        if (found) {
            angles = *found;
            co_return;
        }
        a.refuse("Those lines are parallel.");
    }
}

}  // namespace

Conversation dim_angular(CommandStart) {
    Prompt next = ask::object("Select arc, circle, line, or press Enter to specify vertex:")
                      .that_is({pick::a<Arc, Circle, Line>("Pick an arc, circle or line.")})
                      .or_enter();
    Answer a = co_await next;
    Angles angles;
    if (a.enter()) {
        co_await ask_corner(angles);
    } else if (const Arc* arc = a.entity().as<Arc>()) {
        angles = {arc->c, {{{arc->a1, arc->r}, {arc->a2, arc->r}}}};
    } else if (const Circle* circle = a.entity().as<Circle>()) {
        co_await ask_other_end(angles, *circle, a.object().at);
    } else {
        co_await ask_other_line(angles, *a.entity().as<Line>());
    }
    auto build = [&](P at) { return angular(angles, at); };
    next = ask::point("Specify dimension arc line location:").enter_ends();
    co_await place_dimension(next, build);
}

}  // namespace quv::commands
