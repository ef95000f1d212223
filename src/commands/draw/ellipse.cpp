/*
 * Draws a full ellipse, or an arc of one for ELLIPSEARC. The first axis comes from its centre and
 * one end or from both ends, and a distance from the centre then gives the other half axis. For an
 * arc, the finished ellipse goes to add_arc_of, which asks for two angles before anything is
 * added.
 */
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

constexpr double shortest_axis = 1e-12;

Conversation add_arc_of(Ellipse ellipse) {
    Prompt next = ask::angle("Specify start angle in degrees:").from(ellipse.c).to(Goal::Axis);
    Answer a = co_await next;
    // Stores the parameter of the ellipse, which differs from the typed direction unless the
    // ellipse is a circle or the direction lies on an axis. With half axes 2 and 1, the direction
    // 45 degrees from the long axis has the parameter 63.4 degrees.
    ellipse.a1 = geom::ellipse_parameter(ellipse, a.angle());
    next = ask::angle("Specify end angle in degrees:").from(ellipse.c).to(Goal::Axis);
    next.preview = [ellipse](P cursor) {
        Ellipse arc = ellipse;
        arc.a2 = geom::ellipse_parameter(ellipse, direction(cursor - ellipse.c));
        return preview_shapes(arc);
    };
    a = co_await next;
    ellipse.a2 = geom::ellipse_parameter(ellipse, a.angle());
    a.edit().add_new_entity(ellipse);
}

}  // namespace

Conversation ellipse(CommandStart start) {
    constexpr std::string_view needs_length = "The axis needs a length.";
    Prompt next = ask::point("Specify center of ellipse or", {"Axis"});
    Answer a = co_await next;
    const bool by_center = a.is_point();
    P first;
    if (by_center) {
        first = a.point();
    } else {
        first = co_await ask_point("Specify first end point of axis:");
    }
    next =
        ask::point(by_center ? "Specify end point of axis:" : "Specify second end point of axis:")
            .from(first)
            .to(Goal::Axis)
            .above(shortest_axis, needs_length);
    const P end = (co_await next).point();

    const P center = by_center ? first : midpoint(first, end);
    // Both lengths are half axes. The ends (0, 0) and (10, 0) give the centre (5, 0) and the half
    // axis 5, while the centre (0, 0) and the end (10, 0) give 10.
    const auto with = [=](double other) {
        return Ellipse{center, distance(center, end), other, direction(end - center)};
    };
    next = ask::distance("Specify distance to other axis:")
               .from(center)
               .to(Goal::Axis)
               .above(shortest_axis, needs_length);
    next.preview = [=](P cursor) { return preview_shapes(with(distance(center, cursor))); };
    a = co_await next;
    if (start.name == "ELLIPSEARC") co_return co_await add_arc_of(with(a.length()));
    a.edit().add_new_entity(with(a.length()));
}

}  // namespace quv::commands
