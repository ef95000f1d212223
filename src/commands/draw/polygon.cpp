/*
 * Draws a regular polygon as a closed polyline from a number of sides, a centre and a reference
 * point or length. The user can switch between inscribed and circumscribed until a size is given,
 * and the preview and the final shape both come from Polygon::through.
 */
#include <cmath>

#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {
namespace {

struct Polygon {
    std::uint64_t sides = 4;
    P center;
    bool inscribed = true;

    /// Returns the polygon that belongs to the point `reference`. This point is a corner if
    /// `inscribed` is true, and otherwise the middle of a side.
    Pline through(P reference) const {
        const double step = 2 * pi / static_cast<double>(sides);
        double radius = distance(center, reference);
        double first = direction(reference - center);
        if (!inscribed) {
            // The corners lie farther out than the middles of the sides and half a step to either
            // side of them. For six sides and a side middle at distance 10, the radius is 10 /
            // cos(30°), about 11.55, and the first corner is turned back by 30 degrees.
            radius /= std::cos(step / 2);
            first -= step / 2;
        }
        return {.pts = Points::build(sides,
                                     [&](std::size_t i) {
                                         const double turn = static_cast<double>(i) * step;
                                         return center + at_angle(turn + first) * radius;
                                     }),
                .closed = true};
    }
};

}  // namespace

Conversation polygon(CommandStart) {
    Polygon shape;
    // With two sides, the cosine in Polygon::through would be that of 90 degrees, so the lower
    // limit of 3 also protects the division there.
    Prompt ask_sides = ask::number("Enter number of sides <4>:")
                           .with_default(4)
                           .within(3, 1024, "Enter a number of sides from 3 to 1024.");
    shape.sides = (co_await ask_sides).count();
    shape.center = co_await ask_point("Specify center of polygon:");
    for (;;) {
        Prompt next = ask::distance(shape.inscribed ? "Specify radius of circle (inscribed) or"
                                                    : "Specify radius of circle (circumscribed) or",
                                    {"Inscribed", "Circumscribed"})
                          .from(shape.center)
                          .to(Goal::Axis);
        // Captures a copy of `shape`, so the prompt is built anew in each round to show a changed
        // choice.
        next.preview = [shape](P cursor) { return preview_shapes(shape.through(cursor)); };
        Answer a = co_await next;
        if (a.option().empty()) {
            // A typed length has no direction, so the reference point is placed in the positive x
            // direction from the centre.
            const P beside = shape.center + P{a.length(), 0};
            a.edit().add_new_entity(shape.through(a.is_point() ? a.point() : beside));
            co_return;
        }
        shape.inscribed = a.chose("Inscribed");
    }
}

}  // namespace quv::commands
