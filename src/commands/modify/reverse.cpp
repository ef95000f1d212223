/*
 * Reverses the direction of lines, polylines and splines without changing their shape.
 * `reversed_geom` does the work for each kind, and the command uses it both to decide what can be
 * selected and to make the new geometry. Constraints are restated afterwards for the objects that
 * were turned.
 */
#include "commands/modify/reverse.h"

#include <algorithm>

#include "commands/constrained.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

template <class Item>
SharedList<Item> backwards(const SharedList<Item>& list) {
    return SharedList<Item>::build(list.size(),
                                   [&](std::size_t i) { return list[list.size() - 1 - i]; });
}

// Needs at least one point, which `reversed_geom` ensures. The closed polyline A, B, C, D becomes
// D, C, B, A and, after the rotation, A, D, C, B.
Pline reversed(const Pline& pline) {
    const std::size_t n = pline.pts.size();
    std::vector<P> points = backwards(pline.pts).copy();
    // A closed polyline still begins at its first vertex after it is reversed.
    if (pline.closed) std::rotate(points.begin(), points.end() - 1, points.end());
    std::vector<double> bulges;
    if (!pline.bulges.empty()) {
        bulges = pline.closed ? geom::reversed_bulges(n, pline.bulges, n - 1, 2 * n - 1)
                              : geom::reversed_bulges(n, pline.bulges, 0, n - 1);
        // An open polyline with n vertices has n - 1 segments. The added 0 gives the last vertex a
        // bulge too.
        if (!pline.closed) bulges.push_back(0);
        for (double& bulge : bulges) bulge += 0.0;  // turns -0.0 into 0.0
    }
    return {points, bulges, pline.closed};
}

Spline reversed(const Spline& spline) {
    double last = 0;
    for (const double knot : spline.knots) last = std::max(last, knot);
    const Numbers knots = backwards(spline.knots);
    // Subtracting from the greatest knot keeps the knots in rising order: 0, 0, 1, 3, 3 becomes 0,
    // 0, 2, 3, 3. The weights are reversed with the points, so each stays with its point.
    return {backwards(spline.pts), spline.degree,
            Numbers::build(knots.size(), [&](std::size_t i) { return last - knots[i]; }),
            backwards(spline.weights)};
}

}  // namespace

std::optional<Geom> reversed_geom(const Geom& geom) {
    if (const auto* line = std::get_if<Line>(&geom)) return Line{line->b, line->a};
    const auto* pline = std::get_if<Pline>(&geom);
    if (pline && pline->pts.size() > 1) return reversed(*pline);
    if (const auto* spline = std::get_if<Spline>(&geom)) return reversed(*spline);
    return {};
}

Conversation reverse(CommandStart) {
    constexpr PickRule has_direction{[](const Document&, const Entity& entity) {
                                         return reversed_geom(entity.geom).has_value();
                                     },
                                     {}};
    Prompt next =
        ask::objects("Select lines, polylines or splines to reverse:").that_is({has_direction});
    Answer a = co_await next;
    Picks reversed;
    for (const EntityIndex index : still_editable(a, a.objects())) {
        const auto turned = reversed_geom(a.document().entity(index)->geom);
        if (!turned) continue;
        a.edit().set_geom(index, *turned);
        reversed.push_back(index);
    }
    // Only objects that were really turned are passed on, after all their new shapes are set.
    restate_constraints(a, reversed, constraints::reverse);
    a.say(count_message(reversed.size(), "reversed"));
}

}  // namespace quv::commands
