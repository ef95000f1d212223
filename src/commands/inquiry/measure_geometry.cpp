#include "commands/old_prompts.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/inquiry/measuring.h"
#include "model/geometry/geom.h"
#include "model/units.h"

// MEASUREGEOM: a menu, and one conversation for each thing to measure. Each
// returns to the menu.
namespace quv::commands {
namespace {

/// Numbers as the drawing's units show them, with two decimals at least.
struct Shown {
    UnitFormat units;
    unsigned decimals;

    explicit Shown(const OldAnswer& a)
        : units(UnitFormat::from_settings(a.document().settings)),
          decimals(std::max(units.precision, 2u)) {
        if (a.here().layout) units.unit = "mm";
    }
    std::string length(double value) const {
        return units.format == UnitFormat::Style::Decimal
                   ? format_fixed_decimals(value, decimals)
                   : units::format_length(units, value, decimals);
    }
    std::string area(double value) const {
        const std::string number = format_fixed_decimals(value, decimals);
        return units.unit == "unitless" ? number : message("{} {}²", number, units.unit);
    }
};

const Entity* picked(const OldAnswer& a) {
    return a.object() ? a.document().entity(a.object()->index) : nullptr;
}

Conversation menu();

Conversation quick() {
    Prompt next = old_ask::object("Hover over geometry or press Enter for options");
    next.options = {"eXit"};
    next.wants_hover_pick = true;
    for (;;) {
        OldAnswer a = co_await next;
        if (a.chose("eXit")) co_return;
        if (a.enter()) {
            a.continue_with(menu());
            co_return;
        }
        const Entity* entity = picked(a);
        if (!a.object()) {
            a.refuse();
        } else if (!entity) {
            a.refuse("Pick geometry.");
        } else if (const Line* line = entity->as<Line>()) {
            a.say(message("Length = {}", Shown(a).length(distance(line->a, line->b))));
        } else if (const auto extent = extent_of(a.document(), a.object()->index); !extent) {
            a.refuse(extent.reason());
        } else {
            const Shown shown(a);
            std::string line = message("Area = {}", shown.area(extent->area));
            if (extent->perimeter) line += ", Length = " + shown.length(*extent->perimeter);
            a.say(std::move(line));
        }
    }
}

Conversation distance_between() {
    std::optional<P> first;
    for (;;) {
        Prompt next = first ? old_ask::point_from("Specify second point:", *first)
                            : old_ask::point("Specify first point:");
        OldAnswer a = co_await next;
        if (!a.point() && !a.enter()) {
            a.refuse("Pick a point.");
            continue;
        }
        if (a.point() && !first) {
            first = *a.point();
            continue;
        }
        if (a.point()) {
            const Shown shown(a);
            a.say(distance_line(*first, *a.point(), [&](double v) { return shown.length(v); }));
        }
        a.continue_with(menu());
        co_return;
    }
}

std::optional<double> radius_of(const Entity* entity) {
    if (!entity) return {};
    if (const Circle* circle = entity->as<Circle>()) return circle->r;
    if (const Arc* arc = entity->as<Arc>()) return arc->r;
    if (const Donut* donut = entity->as<Donut>()) return donut->ro;
    return {};
}

Conversation radius() {
    Prompt next = old_ask::object("Select arc or circle:");
    for (;;) {
        OldAnswer a = co_await next;
        const auto r = radius_of(picked(a));
        if (a.object() && !r) {
            a.refuse("Pick an arc or circle.");
            continue;
        }
        const Shown shown(a);
        if (r)
            a.say(message("Radius = {},  Diameter = {}", shown.length(*r), shown.length(2 * *r)));
        a.continue_with(menu());
        co_return;
    }
}

void say_angle(const OldAnswer& a, double angle) {
    a.say(message("Angle = {}°", degrees_text(angle)));
}

Conversation angle_at_vertex() {
    constexpr const char* texts[] = {
        "Specify angle vertex:", "Specify first angle endpoint:", "Specify second angle endpoint:"};
    std::vector<P> points;
    while (points.size() < 3) {
        Prompt next = old_ask::point(texts[points.size()]);
        if (!points.empty()) next.base = points[0];
        OldAnswer a = co_await next;
        if (a.point()) points.push_back(*a.point());
        if (a.point() && points.size() < 3) continue;
        if (a.point()) {
            const double turn = full_turn_remainder(direction(points[2] - points[0]) -
                                                    direction(points[1] - points[0]));
            say_angle(a, turn > pi ? 2 * pi - turn : turn);
        }
        a.continue_with(menu());
        co_return;
    }
}

Conversation angle_to_line(Line first) {
    Prompt next = old_ask::object("Select second line:");
    for (;;) {
        OldAnswer a = co_await next;
        const Entity* entity = picked(a);
        const Line* second = entity ? entity->as<Line>() : nullptr;
        if (!second) {
            a.refuse("Pick a line.");
            continue;
        }
        const double between = std::fmod(
            std::abs(direction(first.b - first.a) - direction(second->b - second->a)), pi);
        say_angle(a, between > pi / 2 ? pi - between : between);
        a.continue_with(menu());
        co_return;
    }
}

Conversation angle() {
    Prompt next = old_ask::object("Select arc or line, or press Enter to pick a vertex:");
    for (;;) {
        OldAnswer a = co_await next;
        const Entity* entity = picked(a);
        if (a.enter()) {
            a.continue_with(angle_at_vertex());
        } else if (const Line* line = entity ? entity->as<Line>() : nullptr) {
            a.continue_with(angle_to_line(*line));
        } else if (const Arc* arc = entity ? entity->as<Arc>() : nullptr) {
            say_angle(a, full_turn_remainder(arc->a2 - arc->a1));
            a.continue_with(menu());
        } else {
            a.refuse(a.object() ? "Pick an arc or line." : "Pick an arc or line, or press Enter.");
            continue;
        }
        co_return;
    }
}

void say_extent(const OldAnswer& a, const Extent& extent) {
    const Shown shown(a);
    std::string line = message("Area = {}", shown.area(extent.area));
    if (extent.perimeter) line += ",  Perimeter = " + shown.length(*extent.perimeter);
    a.say(std::move(line));
}

Conversation area_of_object() {
    Prompt next = old_ask::object("Select object:");
    for (;;) {
        OldAnswer a = co_await next;
        if (a.object()) {
            const auto extent = extent_of(a.document(), a.object()->index);
            if (!extent) {
                a.refuse(extent.reason());
                continue;
            }
            say_extent(a, *extent);
        }
        a.continue_with(menu());
        co_return;
    }
}

Conversation area_of_points() {
    std::vector<P> corners;
    for (;;) {
        Prompt next = old_ask::point("Specify first corner point");
        if (corners.empty()) {
            next.options = {"Object"};
        } else {
            next =
                old_ask::point_from("Specify next point or press Enter for total:", corners.back());
            next.preview = [corners](P cursor) { return closed_through(corners, cursor); };
        }
        OldAnswer a = co_await next;
        if (a.point()) {
            corners.push_back(*a.point());
        } else if (a.chose("Object")) {
            a.continue_with(area_of_object());
            co_return;
        } else if (a.enter()) {
            if (corners.size() > 2) say_extent(a, extent_of(corners));
            a.continue_with(menu());
            co_return;
        } else {
            a.refuse("Pick a point or press Enter.");
        }
    }
}

Conversation menu() {
    Prompt next = old_ask::keyword("Enter an option",
                                   {"Quick", "Distance", "Radius", "Angle", "ARea", "eXit"});
    for (;;) {
        OldAnswer a = co_await next;
        if (a.chose("eXit")) co_return;
        if (a.chose("Quick")) {
            a.continue_with(quick());
        } else if (a.enter() || a.chose("Distance")) {
            a.continue_with(distance_between());
        } else if (a.chose("Radius")) {
            a.continue_with(radius());
        } else if (a.chose("Angle")) {
            a.continue_with(angle());
        } else if (a.chose("ARea")) {
            a.continue_with(area_of_points());
        } else {
            a.refuse("Choose Quick, Distance, Radius, Angle, ARea or eXit.");
            continue;
        }
        co_return;
    }
}

}  // namespace

Conversation measure_geometry(CommandStart) { return menu(); }

}  // namespace quv::commands
