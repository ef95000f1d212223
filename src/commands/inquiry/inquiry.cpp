/*
 * Answers questions about the drawing and leaves the drawing unchanged. Most of the code serves
 * `area`, a loop that gathers corners until Enter closes them to a polygon, or takes the area of a
 * selected object. Either way the resulting Extent goes to `Sum::report`, which prints it and
 * decides whether the command goes on. The other commands ask once or twice, print their result
 * and end.
 */
#include <algorithm>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/inquiry/measuring.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

// Gives lengths, coordinates and areas the same form, so 2.5 is shown as 2.5000.
std::string four(double value) { return format_fixed_decimals(value, 4); }

}  // namespace

Conversation dist(CommandStart) {
    const P first = co_await ask_point("Specify first point:");
    Prompt next = ask::point("Specify second point:").from(first);
    Answer a = co_await next;
    say_measured(a, distance_line(first, a.point(), four));
}

Conversation id(CommandStart) {
    Prompt next = ask::point("Specify point:");
    Answer a = co_await next;
    const P p = a.point();
    // Z is the constant 0; only x and y are read from the point.
    a.say(message("X = {}     Y = {}     Z = {}", four(p.x), four(p.y), four(0)));
}

namespace {

// Describes a geometry in one line, for use with `std::visit`. It holds the whole entity by
// reference, because the length of a line is computed from the entity, so it must not outlive the
// entity.
struct Describe {
    const Entity& entity;

    std::string operator()(const Line& line) const {
        std::string ends = message("from ({}, {}) to ({}, {})", four(line.a.x), four(line.a.y),
                                   four(line.b.x), four(line.b.y));
        // The length is left out if `line_length` returns none.
        if (const auto length = geom::line_length(entity)) ends += ", length " + four(*length);
        return ends;
    }
    std::string operator()(const Circle& circle) const {
        // For a radius of 2 this shows an area of 12.5664.
        return message("center ({}, {}), radius {}, area {}", four(circle.c.x), four(circle.c.y),
                       four(circle.r), four(pi * circle.r * circle.r));
    }
    std::string operator()(const Arc& arc) const {
        return message("center ({}, {}), radius {}, from {}° to {}°", four(arc.c.x), four(arc.c.y),
                       four(arc.r), degrees_text(arc.a1), degrees_text(arc.a2));
    }
    std::string operator()(const Pline& pline) const {
        return message("{} vertices{}", pline.pts.size(), pline.closed ? ", closed" : "");
    }
    std::string operator()(const Text& text) const {
        // Line breaks become spaces, so that the description stays on one line.
        return message("\"{}\" height {}", replace_all(text.s, "\n", " "), four(text.h));
    }
    std::string operator()(const Insert& insert) const {
        return message("block {} at ({}, {})", insert.name.view(), four(insert.p.x),
                       four(insert.p.y));
    }
    // Takes every kind of geometry without an overload above, such as hatches, and leaves the
    // description empty. Without it `std::visit` would not compile.
    std::string operator()(const auto&) const { return {}; }
};

}  // namespace

Conversation list(CommandStart) {
    constexpr std::size_t most_objects = 50;
    Prompt next = ask::objects();
    Answer a = co_await next;
    const Picks& picks = a.objects();
    // At most 50 objects are described, and the rest are only counted: 53 picks end with "...and 3
    // more." An entity that no longer exists is skipped but still uses up one of the 50 places.
    for (std::size_t i = 0; i < std::min(most_objects, picks.size()); ++i) {
        const Entity* entity = a.document().entity(picks[i]);
        if (!entity) continue;
        a.say(message("{} on layer {}: {}", entity->display_name(),
                      a.document().layer_of(*entity).name,
                      std::visit(Describe{*entity}, entity->geom)));
    }
    if (picks.size() > most_objects) a.say(message("...and {} more.", picks.size() - most_objects));
}

namespace {

constexpr std::string_view needs_area = "Select an object or enter at least three points.";

/// Adds up several areas for the command AREA. The options Add and Subtract begin such a total.
/// Without a total, the command ends after the first area.
struct Sum {
    double total = 0;
    int sign = 0;  // 1 after Add, -1 after Subtract, 0 without a total

    /// Tells the user an area, and the total if there is one. Returns whether the command goes on.
    bool report(const Answer& a, const Extent& extent) {
        std::string line = message("Area = {}", four(extent.area));
        if (extent.perimeter) line += message(", Perimeter = {}", four(*extent.perimeter));
        say_measured(a, std::move(line));
        // Without Add or Subtract the first area is the whole result, so the command ends here.
        if (sign == 0) return false;
        // An area of 20 after Add and one of 5 after Subtract give a total of 15.
        total += sign * extent.area;
        say_measured(a, message("Total area = {}", four(total)));
        return true;
    }
};

Talk<Extent> ask_closed_object() {
    Prompt next = ask::object("Select a closed object:")
                      .that_is({has_area})
                      .enter_ends()
                      .else_say(needs_area);
    // An object can meet the rule `has_area` and still have no extent. Then the reason is shown
    // and the question comes again.
    for (;;) {
        Answer a = co_await next;
        const auto extent = extent_of(a.document(), a.object().index);
        if (extent) co_return *extent;
        a.refuse(extent.reason());
    }
}

// Add, Subtract and Object are offered only before the first corner, so a polygon that has been
// started is finished under the sign it began with.
Prompt next_corner(const std::vector<P>& corners) {
    if (corners.empty()) {
        return ask::point("Specify first corner or", {"Object", "Add", "Subtract"})
            .enter_ends()
            .else_say(needs_area);
    }
    Prompt next = ask::point("Specify next point or press Enter:")
                      .from(corners.back())
                      .or_enter()
                      .else_say(needs_area);
    // Refers to the caller's vector and not to a copy, so `corners` must outlive the prompt.
    // `area` keeps it for the whole command.
    next.preview = [&](P cursor) { return closed_through(corners, cursor); };
    return next;
}

}  // namespace

Conversation area(CommandStart) {
    Sum sum;
    std::vector<P> corners;
    for (;;) {
        Prompt next = next_corner(corners);
        Answer a = co_await next;
        if (a.is_point()) {
            corners.push_back(a.point());
        } else if (a.chose("Add") || a.chose("Subtract")) {
            // Changes only the sign for the areas that follow. The total so far stays.
            sum.sign = a.chose("Add") ? 1 : -1;
        } else if (a.chose("Object")) {
            const Extent extent = co_await ask_closed_object();
            if (!sum.report(a, extent)) co_return;
        } else if (corners.size() < 3) {
            // Enter without any corner ends the command at the prompt, so there are one or two
            // corners here. Two corners are kept, and the user can add the third.
            a.refuse(needs_area);
            // While areas are added up, a single point was probably a click that has missed an
            // object. So this point is dropped.
            if (sum.sign != 0 && corners.size() == 1) corners.clear();
        } else {
            if (!sum.report(a, extent_of(corners))) co_return;
            // A total is running, so the next polygon starts without corners while `sum` goes on.
            corners.clear();
        }
    }
}

}  // namespace quv::commands
