/*
 * Asks the user for objects or points and reports what they measure. The entry point at the end of
 * the code shows a menu in a loop and hands control to one conversation per option, which asks its
 * own questions and returns to the menu. Values pass through `Shown`, which turns lengths and
 * areas into text, and then through `say_measured`; angles go through `say_angle` instead.
 * Pressing Enter in an option usually ends just that option, while eXit in the menu or in Quick
 * ends the command.
 */
#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/inquiry/measuring.h"
#include "model/chosen_lengths.h"
#include "model/geometry/geom.h"

// MEASUREGEOM measures distances, radii, angles and areas. Each option has a function of its own.
namespace quv::commands {
namespace {

/// Formats measured lengths and areas in the given units, with at least two decimals.
struct Shown {
    UnitFormat units;
    unsigned decimals;

    // `units` has to be declared before `decimals`, because `decimals` is calculated from
    // `units.precision` after `of` has been moved away. A precision of 0 gives 2 decimals, a
    // precision of 4 stays 4.
    explicit Shown(UnitFormat of) : units(std::move(of)), decimals(std::max(units.precision, 2u)) {}
    std::string length(double value) const {
        return units.format == UnitFormat::Style::Decimal
                   ? format_fixed_decimals(value, decimals)
                   : units::format_length(units, value, decimals);
    }
    // An area is written as a decimal number even if lengths use another style. The unit is added
    // with a ², as in "12.50 mm²", unless the drawing is unitless.
    std::string area(double value) const {
        const std::string number = format_fixed_decimals(value, decimals);
        return units.unit == "unitless" ? number : message("{} {}²", number, units.unit);
    }
};

// Returns the radius of a circle or arc and `ro` of a donut. Other entities give an empty result.
// `radius` reads the result without a test, so each type that its pick rule admits needs a case
// here.
std::optional<double> radius_of(const Entity& entity) {
    if (const Circle* circle = entity.as<Circle>()) return circle->r;
    if (const Arc* arc = entity.as<Arc>()) return arc->r;
    if (const Donut* donut = entity.as<Donut>()) return donut->ro;
    return {};
}

/// Returns the format for measured lengths and areas. This is the format of the drawing, but on a
/// sheet, the unit is millimetres.
Shown shown_in(const Answer& a) {
    UnitFormat units = UnitFormat::from_settings(a.document().settings);
    if (a.document().paper_space) units.unit = "mm";
    return Shown(std::move(units));
}

// `around` is the label of the perimeter and brings its own leading comma. It is left out together
// with the value if the extent has no perimeter, as for a hatch.
void say_area(const Answer& a, const Shown& shown, const Extent& extent, std::string_view around) {
    std::string line = message("Area = {}", shown.area(extent.area));
    if (extent.perimeter) line += message("{}{}", around, shown.length(*extent.perimeter));
    say_measured(a, std::move(line));
}

void say_angle(const Answer& a, double angle) {
    a.say(message("Angle = {}°", degrees_text(angle)));
}

/// Tells the user the length or area of each clicked object, until the user presses Enter or
/// chooses eXit. Returns true for eXit, which ends the whole command.
Talk<bool> quick() {
    const PickRule ends{pick::can_be_trimmed.met, "A construction line has no length."};
    const PickRule has_size{[](const Document& document, const Entity& entity) {
                                return entity.as<Line>() || has_area.met(document, entity);
                            },
                            has_area.refusal};
    Prompt next = ask::object("Hover over geometry or press Enter for options", {"eXit"})
                      .that_is({ends, has_size})
                      .or_enter();
    next.wants_hover_pick = true;
    for (;;) {
        Answer a = co_await next;
        // Enter gives false, so the menu appears again. eXit gives true, which ends the menu loop
        // as well.
        if (a.enter() || a.chose("eXit")) co_return !a.enter();
        const Shown shown(display_units(a.document()));
        // Lines are tried first because they have a length but no area. Everything else goes to
        // `extent_of`, and if that fails, its reason is shown and the same prompt waits for
        // another object.
        if (const auto length = geom::line_length(a.entity())) {
            say_measured(a, message("Length = {}", shown.length(*length)));
        } else if (const auto extent = extent_of(a.document(), a.object().index)) {
            say_area(a, shown, *extent, ", Length = ");
        } else {
            a.refuse(extent.reason());
        }
    }
}

Conversation distance_between() {
    Prompt next = ask::point("Specify first point:").or_enter().else_say("Pick a point.");
    Answer a = co_await next;
    if (a.enter()) co_return;
    // The point is copied because `a` is overwritten by the second answer.
    const P first = a.point();
    next = ask::point("Specify second point:").from(first).or_enter().else_say("Pick a point.");
    a = co_await next;
    if (a.enter()) co_return;
    const Shown shown = shown_in(a);
    say_measured(
        a, distance_line(first, a.point(), [&](double value) { return shown.length(value); }));
}

Conversation radius() {
    Prompt next = ask::object("Select arc or circle:")
                      .that_is({pick::a<Arc, Circle, Donut>("Pick an arc or circle.")})
                      .or_enter();
    Answer a = co_await next;
    if (a.enter()) co_return;
    const Shown shown = shown_in(a);
    // The pick rule above admits only arcs, circles and donuts, and `radius_of` has a value for
    // each of them.
    const double r = *radius_of(a.entity());
    say_measured(a, message("Radius = {},  Diameter = {}", shown.length(r), shown.length(2 * r)));
}

Conversation angle_at_vertex() {
    Prompt next = ask::point("Specify angle vertex:").or_enter();
    Answer a = co_await next;
    if (a.enter()) co_return;
    const P vertex = a.point();
    next = ask::point("Specify first angle endpoint:").from(vertex).or_enter();
    a = co_await next;
    if (a.enter()) co_return;
    const double first = a.angle();
    // Only the text changes. The prompt keeps the vertex as its base point, so both angles are
    // measured from the same vertex.
    next.text = "Specify second angle endpoint:";
    a = co_await next;
    if (a.enter()) co_return;
    const double turn = full_turn_remainder(a.angle() - first);
    // Reports the smaller of the two angles between the directions: a turn of 300° is shown as
    // 60°. The order in which the endpoints are picked therefore doesn't matter.
    say_angle(a, turn > pi ? 2 * pi - turn : turn);
}

// Takes the line by value, so that the coroutine has its own copy while it waits for the second
// pick.
Conversation angle_to_line(Line first) {
    Prompt next = ask::object("Select second line:")
                      .that_is({pick::a<Line>("Pick a line.")})
                      .else_say("Pick a line.");
    Answer a = co_await next;
    const Line& second = *a.entity().as<Line>();
    // Lines have no sense of direction here, so the result is at most 90°. Directions of 10° and
    // 350° differ by 340°, the remainder by 180° is 160°, and the angle shown is 180° - 160° =
    // 20°.
    const double between =
        std::fmod(std::abs(direction(first.b - first.a) - direction(second.b - second.a)), pi);
    say_angle(a, between > pi / 2 ? pi - between : between);
}

Conversation angle() {
    Prompt next = ask::object("Select arc or line, or press Enter to pick a vertex:")
                      .that_is({pick::a<Line, Arc>("Pick an arc or line.")})
                      .or_enter()
                      .else_say("Pick an arc or line, or press Enter.");
    Answer a = co_await next;
    if (a.enter()) co_return co_await angle_at_vertex();
    if (const Line* line = a.entity().as<Line>()) co_return co_await angle_to_line(*line);
    const Arc& arc = *a.entity().as<Arc>();
    // An arc shows its whole sweep and isn't reduced to the smaller angle: from 0° to 270° gives
    // 270°.
    say_angle(a, full_turn_remainder(arc.a2 - arc.a1));
}

Conversation area_of_object() {
    Prompt next = ask::object("Select object:").that_is({has_area}).or_enter();
    for (;;) {
        Answer a = co_await next;
        if (a.enter()) co_return;
        const auto extent = extent_of(a.document(), a.object().index);
        // The first object that can be measured ends this option. A failure shows its reason and
        // asks again.
        if (extent) co_return say_area(a, shown_in(a), *extent, ",  Perimeter = ");
        a.refuse(extent.reason());
    }
}

Conversation area_of_points() {
    constexpr std::string_view refusal = "Pick a point or press Enter.";
    Prompt next = ask::point("Specify first corner point", {"Object"}).or_enter().else_say(refusal);
    Answer a = co_await next;
    if (a.chose("Object")) co_return co_await area_of_object();
    std::vector<P> corners;
    // Each pass stores the last answer and asks for the next corner. If the very first answer is
    // Enter, the loop is skipped and nothing is reported.
    while (!a.enter()) {
        corners.push_back(a.point());
        next = ask::point("Specify next point or press Enter for total:")
                   .from(corners.back())
                   .or_enter()
                   .else_say(refusal);
        // `next` has just been replaced by a new prompt, so the preview must be set again for each
        // corner. It refers to `corners` itself and not to a copy.
        next.preview = [&](P cursor) { return closed_through(corners, cursor); };
        a = co_await next;
    }
    // Fewer than three corners enclose no area, so the command returns to the menu without a
    // message.
    if (corners.size() > 2) say_area(a, shown_in(a), extent_of(corners), ",  Perimeter = ");
}

}  // namespace

Conversation measure_geometry(CommandStart) {
    Prompt next =
        ask::option("Enter an option", {"Quick", "Distance", "Radius", "Angle", "ARea", "eXit"})
            .with_default("Distance")
            .else_say("Choose Quick, Distance, Radius, Angle, ARea or eXit.");
    for (bool done = false; !done;) {
        Answer a = co_await next;
        // Only Quick can end the command from inside an option, so only its result is stored in
        // `done`.
        if (a.chose("Quick")) done = co_await quick();
        if (a.chose("Distance")) co_await distance_between();
        if (a.chose("Radius")) co_await radius();
        if (a.chose("Angle")) co_await angle();
        if (a.chose("ARea")) co_await area_of_points();
        if (a.chose("eXit")) done = true;
    }
}

}  // namespace quv::commands
