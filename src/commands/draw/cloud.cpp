/*
 * Draws two kinds of polyline from two picked points: a closed cloud around a rectangle, and an
 * open line with a zigzag in its middle. Each command uses one shape function for both its preview
 * and the final entity, so the two follow the same geometry. The entity is added only after the
 * last answer.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {
namespace {

/// Returns a revision cloud: a polyline of half circles along the sides of a rectangle. The half
/// circles bulge outwards. Returns nothing if the rectangle has no area.
std::optional<Pline> cloud_around(P a, P b) {
    if (std::abs(a.x - b.x) < 1e-9 || std::abs(a.y - b.y) < 1e-9) return {};
    const BBox box = BBox::around(a, b);
    const std::array<P, 4> corners = box.corners();
    // A rectangle of 4 by 3 has the diagonal 5 and so the chord 0.357, which gives 11 arcs on each
    // long side and 8 on each short one.
    const double chord = std::max(distance(a, b) / 14, 1e-6);
    std::vector<P> points;
    for (std::size_t i = 0; i < 4; ++i) {
        const P from = corners[i], to = corners[(i + 1) % 4];
        const double arcs = std::max(std::round(distance(from, to) / chord), 1.0);
        // Stops before `to`, which the next side adds as its first point, so no corner is stored
        // twice.
        for (double j = 0; j < arcs; ++j) points.push_back(from + (to - from) * (j / arcs));
    }
    // The bulge 1 is the tangent of a quarter of 180 degrees, a half circle. A positive bulge
    // curves to the right of the path, so the arcs face outwards only if the corners run
    // counterclockwise.
    return Pline{points, std::vector<double>(points.size(), 1.0), true};
}

Pline break_symbol(P a, P b, double size) {
    const double way = distance(a, b);
    const P along = (b - a) * (1 / std::max(way, 1e-12));
    const P aside = left_of(along);
    const P middle = midpoint(a, b);
    // Limits the symbol to a quarter of the line. From (0, 0) to (20, 0) with size 2, the points
    // are (-1, 0), (9, 0), (9.5, 2), (10.5, -2), (11, 0) and (21, 0), so the line reaches f / 2
    // beyond both picks.
    const double f = std::max(std::min(way / 4, size), 1e-9);
    const std::array<P, 6> points{a - along * (f / 2),
                                  middle - along * (f / 2),
                                  middle - along * (f / 4) + aside * f,
                                  middle + along * (f / 4) - aside * f,
                                  middle + along * (f / 2),
                                  b + along * (f / 2)};
    return {std::span<const P>(points), std::vector<double>(6, 0.0), false};
}

}  // namespace

Conversation cloud(CommandStart) {
    Prompt next = ask::point("Specify first corner point:").enter_ends();
    const P first = (co_await next).point();
    next = ask::opposite_corner("Specify opposite corner:", first).enter_ends();
    next.preview = [first](P cursor) { return preview_shapes(cloud_around(first, cursor)); };
    for (;;) {
        Answer a = co_await next;
        if (const auto shape = cloud_around(first, a.point())) {
            a.edit().add_new_entity(*shape);
            co_return;
        }
        a.refuse("The cloud needs a width and a height.");
    }
}

Conversation break_line(CommandStart) {
    constexpr std::string_view refusal = "Pick a point or type a size.";
    Prompt next = ask::point("Specify first point for breakline:").enter_ends().else_say(refusal);
    const P first = (co_await next).point();
    next = ask::point("Specify second point for breakline:")
               .from(first)
               .above(1e-9, "Pick a second point away from the first.")
               .enter_ends()
               .else_say(refusal);
    next.preview = [first](P cursor) -> std::vector<Geom> {
        const double way = distance(first, cursor);
        if (way <= 1e-9) return {};
        return preview_shapes(break_symbol(first, cursor, way / 10));
    };
    const P second = (co_await next).point();
    // For points 50 apart this suggests 5. A typed 20 would be cut to 12.5 by break_symbol.
    const double usual = distance(first, second) / 10;
    next = ask::number("Specify symbol size <{}>:")
               .with_default(usual, format_fixed_decimals(usual, 4))
               .above(0)
               .else_say(refusal);
    next.preview = [=](P) { return preview_shapes(break_symbol(first, second, usual)); };
    next.enter_adds_preview = true;
    Answer a = co_await next;
    a.edit().add_new_entity(break_symbol(first, second, a.number()));
}

}  // namespace quv::commands
