#include "commands/old_prompts.h"

#include <cmath>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// What is known of the arc, and which option the next answer belongs to.
struct Facts {
    std::optional<P> center;
    std::vector<P> points;  // the start first
    std::string_view option;

    P start() const { return points.front(); }
};

Prompt next_question(const Facts& known) {
    const bool started = !known.points.empty();
    if (known.option == "End") return old_ask::point_from("Specify end point:", known.start());
    if (known.option == "Angle") return old_ask::number("Specify included angle in degrees:");
    if (known.option == "Center") return old_ask::point("Specify center:");
    if (known.option == "Radius") return old_ask::number("Specify radius:");
    if (known.option == "Endpoint")
        return old_ask::keyword("Choose an option", {"Radius", "Direction"});
    if (known.option == "Direction") {
        return old_ask::point_from("Specify tangent direction:", known.start());
    }
    Prompt next = old_ask::point("Specify start point or");
    next.base = known.center;
    next.options = {"Center"};
    if (started && known.center) {
        next.text = "Specify end point or";
        next.options = {"Angle"};
    } else if (known.points.size() == 1) {
        next = old_ask::point_from("Specify second point or", known.start());
        next.options = {"Center", "End"};
    } else if (started) {
        next = old_ask::point_from("Specify end point:", known.points.back());
    }
    return next;
}

/// The end only gives the end angle; it need not lie on the circle.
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

/// A negative radius puts the centre on the right of the way from start to end.
std::optional<Arc> by_radius(P start, P end, double radius) {
    const double half = distance(start, end) / 2;
    if (half > std::abs(radius)) return {};
    const double away = std::copysign(std::sqrt(radius * radius - half * half), radius);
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

/// The arc from all facts and one more input, for the step and the preview alike.
std::optional<Arc> resolve(const Facts& known, const CommandInput& input) {
    const P start = known.start();
    if (const double* number = std::get_if<double>(&input)) {
        if (known.option == "Angle" && known.center) return by_angle(*known.center, start, *number);
        if (known.option == "Radius") return by_radius(start, known.points[1], *number);
        return {};
    }
    const P* point = std::get_if<P>(&input);
    if (!point) return {};
    if (known.option == "Direction" && distance(start, *point) > 1e-10) {
        return by_tangent(start, known.points[1], *point);
    }
    if (known.center) return arc_around(*known.center, start, *point);
    if (known.points.size() != 2) return {};
    return geom::arc_through_points(start, known.points[1], *point);
}

std::vector<Geom> preview(const Facts& known, P cursor) {
    if (known.points.empty()) return {};
    if (const auto arc = resolve(known, cursor)) return shown(*arc);
    return shown(Line{known.start(), cursor});
}

/// Takes a point that is only one fact more; false when it should finish the arc.
bool take_fact(Facts& known, const OldAnswer& a, P point) {
    if (known.option == "Center") {
        known.center = point;
        known.option = {};
        return true;
    }
    if (known.points.size() > (known.center ? 0 : 1)) return false;
    const P* other = known.center           ? &*known.center
                     : known.points.empty() ? nullptr
                                            : &known.points[0];
    if (other && distance(*other, point) < 1e-10) {
        a.refuse();
        return true;
    }
    known.points.push_back(point);
    if (known.option == "End") known.option = "Endpoint";
    return true;
}

}  // namespace

Conversation arc(CommandStart) {
    Facts known;
    for (;;) {
        Prompt next = next_question(known);
        next.preview = [known](P cursor) { return preview(known, cursor); };
        OldAnswer a = co_await next;
        if (const Option* option = std::get_if<Option>(&a.input())) {
            known.option = option->keyword;
        } else if (a.point() && take_fact(known, a, *a.point())) {
            continue;
        } else if (known.points.empty()) {
            a.refuse();
        } else if (const auto arc = resolve(known, a.input())) {
            a.edit().add_new_entity(*arc);
            co_return;
        } else {
            a.refuse("Invalid arc definition.");
        }
    }
}

}  // namespace quv::commands
