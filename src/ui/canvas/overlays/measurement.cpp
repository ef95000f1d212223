/*
 * Turns the object under the pointer into a line of text and shows it as a badge. `measures_of`
 * tries the kinds of object in turn, and the first that fits decides the text.
 */
#include <algorithm>

#include "app/pointer/pointer.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/hatch/hatch.h"
#include "model/chosen_lengths.h"
#include "model/direction_text.h"
#include "model/geometry/geom.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {
namespace {

/// Returns the measures of an object as text, such as "Length 12.50    Angle 30.00°". The text is
/// empty if the object has none.
std::string measures_of(const Entity& entity, const UnitFormat& format) {
    // Shows at least two decimals: a precision of 0 becomes 2, while 4 stays 4.
    const unsigned precision = std::max(format.precision, 2u);
    const auto length = [&](double value) {
        return units::format_length(format, value, precision);
    };
    // Areas are written as plain decimals, as the length format is meant for lengths.
    const auto area = [&](double value) { return format_fixed_decimals(value, precision); };
    if (const Line* line = entity.as<Line>()) {
        const std::string angle = message("Angle {}°", direction_text(line->b - line->a, 2));
        // The length can be missing, and then the angle stands alone.
        const auto how_long = geom::line_length(entity);
        return how_long ? message("Length {}    {}", length(*how_long), angle) : angle;
    }
    if (const Circle* circle = entity.as<Circle>()) {
        return message("Radius {}    Diameter {}    Area {}", length(circle->r),
                       length(2 * circle->r), area(pi * circle->r * circle->r));
    }
    // The sweep is in radians, so radius times sweep is the arc length: radius 2 and a quarter
    // turn give about 3.14.
    if (const Arc* arc = entity.as<Arc>()) {
        return message("Radius {}    Arc length {}", length(arc->r),
                       length(arc->r * sweep_between(arc->a1, arc->a2)));
    }
    if (const Hatch* hatch = entity.hatch()) {
        return message("Area {}", area(hatch::net_area(hatch->loops)));
    }
    // The pair holds the area first and the perimeter second, but the text names the length first.
    if (const auto extent = geom::area_perimeter(entity.geom)) {
        return message("Length {}    Area {}", length(extent->second), area(extent->first));
    }
    return {};
}

}  // namespace

/// Shows the measures of the object under the pointer while a command such as MEASUREGEOM asks for
/// an object.
void paint_measurement(const Overlay& overlay) {
    const App& app = overlay.app;
    if (!app.active || !app.active->command.wants_hover_pick() || !app.cursor->hovered) return;
    const Document& doc = app.space().doc;
    const Entity* entity = doc.entity(*app.cursor->hovered);
    // The hovered index may no longer lead to an entity, so it is looked up again here.
    if (!entity) return;
    const std::string text = measures_of(*entity, display_units(doc));
    if (!text.empty())
        paint_badge(overlay, {app.cursor->pointer->x + 18, app.cursor->pointer->y + 24}, text);
}

}  // namespace quv::ui
