/*
 * Holds the measuring rules and texts that several commands share. `has_area` decides which
 * objects may be picked, and `extent_of` then calculates their values or returns a reason for the
 * refusal. `distance_line` and `degrees_text` only build text, while `say_measured` shows a
 * finished line to the user.
 */
#include "commands/inquiry/measuring.h"

#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "display/hatch/hatch.h"
#include "model/direction_text.h"
#include "model/geometry/geom.h"
#include "model/geometry/spline.h"

namespace quv::commands {
namespace {

// A spline counts only if it is closed. The other types are accepted by type alone, so `extent_of`
// can still fail for an accepted object and callers must check its result.
bool can_be_measured(const Document& document, const Entity& entity) {
    if (const Spline* spline = entity.as<Spline>()) return geom::is_closed(*spline);
    return pick::a<Circle, Donut, Ellipse, Arc, Pline, Shared<Hatch>, Wipeout>({}).met(document,
                                                                                       entity);
}

}  // namespace

const PickRule has_area{can_be_measured,
                        "Select a circle, donut, ellipse, arc, polyline, hatch or wipeout."};

Result<Extent> extent_of(const Document& document, EntityIndex index) {
    const Entity* entity = document.entity(index);
    if (!entity) return Failure{"Pick a closed object."};
    // Hatches are handled first, since their area comes from their loops. Their perimeter stays
    // empty.
    if (const Hatch* hatch = entity->hatch()) return Extent{hatch::net_area(hatch->loops), {}};
    if (const auto both = geom::area_perimeter(entity->geom)) {
        return Extent{both->first, both->second};
    }
    return Failure{std::string(has_area.refusal)};
}

// The result is read without a check, so callers must pass corners that form a polygon.
Extent extent_of(std::span<const P> corners) {
    // `geom::area_perimeter` only measures entities. So the polygon with these corners is measured
    // as a wipeout, which is an entity of the same shape.
    const auto [area, perimeter] = *geom::area_perimeter(Wipeout{corners});
    return {area, perimeter};
}

std::string distance_line(P a, P b, const std::function<std::string(double)>& length_text) {
    // The deltas keep their sign: from (5, 1) to (2, 5), Delta X is -3, Delta Y is 4 and the
    // distance is 5.
    const P way = b - a;
    const auto text = [&](double measure) {
        // Subtracting large coordinates can leave a tiny remainder, so each length is cleaned with
        // a tolerance taken from both points before it is formatted.
        return length_text(geom::without_rounding_error(measure, geom::point_tolerance({a, b})));
    };
    return message("Distance = {},  Angle in XY Plane = {}°,  Delta X = {},  Delta Y = {}",
                   text(length(way)), direction_text(way, 2), text(way.x), text(way.y));
}

void say_measured(const Answer& a, std::string line) {
    if (a.document().paper_space) line += " (on paper)";
    a.say(std::move(line));
}

std::string degrees_text(double angle) { return format_fixed_decimals(angle * 180 / pi, 2); }

}  // namespace quv::commands
