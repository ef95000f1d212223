#include "commands/old_prompts.h"

#include <cmath>

#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {
namespace {

constexpr double shortest_axis = 1e-12;

/// The parameter of the point that is seen from the centre in a direction,
/// measured from the first axis.
double parameter(const Ellipse& ellipse, double angle) {
    return std::atan2(ellipse.rx * std::sin(angle), ellipse.ry * std::cos(angle));
}

/// A picked point gives its direction, a typed number degrees from the first axis.
std::optional<double> take_parameter(const OldAnswer& a, const Ellipse& ellipse) {
    if (a.point()) return parameter(ellipse, direction(*a.point() - ellipse.c) - ellipse.rot);
    if (a.number()) return parameter(ellipse, *a.number() * pi / 180);
    a.refuse();
    return {};
}

Conversation arc_of(Ellipse ellipse) {
    Prompt ask_start = old_ask::distance("Specify start angle in degrees:");
    ask_start.base = ellipse.c;
    std::optional<double> start, end;
    while (!start) {
        OldAnswer a = co_await ask_start;
        start = take_parameter(a, ellipse);
    }
    ellipse.a1 = *start;
    Prompt ask_end = old_ask::distance("Specify end angle in degrees:");
    ask_end.base = ellipse.c;
    ask_end.preview = [ellipse](P cursor) {
        Ellipse arc = ellipse;
        arc.a2 = parameter(ellipse, direction(cursor - ellipse.c) - ellipse.rot);
        return shown(arc);
    };
    while (!end) {
        OldAnswer a = co_await ask_end;
        end = take_parameter(a, ellipse);
        if (!end) continue;
        ellipse.a2 = *end;
        a.edit().add_new_entity(ellipse);
    }
}

/// Asks for the second axis of an ellipse around `center` with one end at `end`.
Conversation second_axis(P center, P end, bool only_arc) {
    const auto with = [center, end](double other) {
        return Ellipse{center, distance(center, end), other, direction(end - center)};
    };
    Prompt next = old_ask::distance("Specify distance to other axis:");
    next.base = center;
    next.preview = [with, center](P cursor) { return shown(with(distance(center, cursor))); };
    for (;;) {
        OldAnswer a = co_await next;
        const auto other = a.take_distance(center);
        if (!other) continue;
        if (*other < shortest_axis) {
            a.refuse("The axis needs a length.");
            continue;
        }
        if (only_arc) {
            a.continue_with(arc_of(with(*other)));
        } else {
            a.edit().add_new_entity(with(*other));
        }
        co_return;
    }
}

/// Asks for the end of the first axis, seen from its centre or from its other end.
Conversation first_axis(P from, bool from_center, bool only_arc) {
    Prompt next = old_ask::point_from(
        from_center ? "Specify end point of axis:" : "Specify second end point of axis:", from);
    for (;;) {
        OldAnswer a = co_await next;
        const auto end = a.take_point();
        if (!end) continue;
        if (distance(from, *end) < shortest_axis) {
            a.refuse("The axis needs a length.");
            continue;
        }
        const P center = from_center ? from : midpoint(from, *end);
        a.continue_with(second_axis(center, *end, only_arc));
        co_return;
    }
}

}  // namespace

Conversation ellipse(CommandStart start) {
    const bool only_arc = start.name == "ELLIPSEARC";
    bool by_center = true;
    for (;;) {
        Prompt next = old_ask::point(by_center ? "Specify center of ellipse or"
                                               : "Specify first end point of axis:");
        if (by_center) next.options = {"Axis"};
        OldAnswer a = co_await next;
        if (a.chose("Axis")) {
            by_center = false;
        } else if (const auto point = a.take_point()) {
            a.continue_with(first_axis(*point, by_center, only_arc));
            co_return;
        }
    }
}

}  // namespace quv::commands
