#include <cmath>

#include "base/numbers.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {
namespace {

struct Polygon {
    std::uint64_t sides = 4;
    P center;
    bool inscribed = true;

    /// `reference` is a corner when inscribed, else the middle of an edge.
    Pline through(P reference) const {
        const double step = 2 * pi / static_cast<double>(sides);
        double radius = distance(center, reference);
        double first = direction(reference - center);
        if (!inscribed) {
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
    Prompt ask_sides = ask::number("Enter number of sides <4>:");
    for (;;) {
        Answer a = co_await ask_sides;
        if (a.enter()) break;
        if (const double* sides = a.number(); sides && *sides >= 3 && *sides <= 1024) {
            shape.sides = saturate<std::uint64_t>(*sides);
            break;
        }
        if (a.number()) {
            a.refuse("Enter a number of sides from 3 to 1024.");
        } else {
            a.refuse();
        }
    }
    Prompt ask_center = ask::point("Specify center of polygon:");
    for (bool asking = true; asking;) {
        Answer a = co_await ask_center;
        if (const auto center = a.take_point()) {
            shape.center = *center;
            asking = false;
        }
    }
    for (;;) {
        Prompt next =
            ask::distance(shape.inscribed ? "Specify radius of circle (inscribed) or"
                                          : "Specify radius of circle (circumscribed) or");
        next.base = shape.center;
        next.options = {"Inscribed", "Circumscribed"};
        next.preview = [shape](P cursor) { return shown(shape.through(cursor)); };
        Answer a = co_await next;
        if (a.chose("Inscribed") || a.chose("Circumscribed")) {
            shape.inscribed = a.chose("Inscribed");
        } else if (const auto radius = a.take_distance(shape.center)) {
            const P beside = shape.center + P{*radius, 0};
            a.edit().add_new_entity(shape.through(a.point() ? *a.point() : beside));
            co_return;
        }
    }
}

}  // namespace quv::commands
