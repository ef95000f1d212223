/*
 * Changes the length of open paths at the end nearest to the picked point, or reports the present
 * length. The command measures picked objects until an option is chosen, then either drags ends or
 * applies one amount to object after object. Both ways turn the request into a new total length,
 * from which `with_length` computes a geometry without touching the document. Only `apply` writes,
 * after the constraints have allowed the change.
 */
#include "base/numbers.h"
#include "base/text.h"
#include "commands/constrained.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/modify/path_edit.h"

namespace quv::commands {
namespace {

// The meaning of `value` depends on `mode`: a difference for "Delta", a percentage of the present
// length for "Percent", otherwise the new total.
struct Amount {
    // This is a view, so the text must outlive the conversation that uses it.
    std::string_view mode;  // the chosen option, such as "Delta"
    double value = 0;
    // If true, `value` is in degrees and the object must be an arc.
    bool angle = false;
};

/// Makes the last segment of a path longer by the length `by`, or shorter if `by` is negative.
Outcome grow_last(PathSeg& last, double by) {
    const double length = last.length();
    // Written as a negation so that NaN is refused too. It also keeps the division below from
    // dividing by zero.
    if (!(length >= 1e-12)) return Failure{"That end has no direction to grow in."};
    // For example, a length of 4 and `by` = 2 give 1.5, and `at(1.5)` lies beyond the old end on
    // the same line.
    const double factor = (length + by) / length;
    if (!last.arc) {
        last.b = last.at(factor);
        return Done{};
    }
    // A clockwise sweep is negative, hence the absolute value. A sweep of 3 radians may be doubled
    // to 6, but a factor of 2.2 gives 6.6, more than a full turn.
    if (!(std::abs(last.sweep * factor) < 2 * pi)) {
        return Failure{"The arc would go all the way around."};
    }
    last.sweep *= factor;
    return Done{};
}

/// Returns the position on a path at the distance `way` from its start. For example, the position
/// 2.5 is the middle of the third segment.
double position_at(const Path& path, double way) {
    // Needs at least one segment. With segments of 3 and 5, `way` = 4 leaves 1 in the second
    // segment, so the result is 1.2. The loop stops at the last segment, and the clamp holds a
    // `way` that is too long at the end of the path.
    std::size_t i = 0;
    while (i + 1 < path.segs.size() && way > path.segs[i].length()) {
        way -= path.segs[i++].length();
    }
    const double length = path.segs[i].length();
    const double share = length > 0 ? std::clamp(way / length, 0.0, 1.0) : 0;
    return static_cast<double>(i) + share;
}

// The callback always works on the last segment, so `change_end` is told which end is meant.
Result<Geom> with_length(const Entity& entity, const Path& path, double length, bool at_start) {
    // A delta of -5 on a length of 3 ends here, as do NaN and infinity.
    if (!(length > 1e-9) || !std::isfinite(length)) {
        return Failure{"That would leave nothing of the object."};
    }
    const auto changed = change_end(path, at_start, [&](Path& turned) -> Outcome {
        const double present = path::length(turned.segs);
        // Growth changes only the last segment, but shortening can remove whole segments. With
        // segments of 3 and 5, a length of 10 adds 2 to the second, while a length of 2 drops it
        // and cuts the first.
        if (length >= present) return grow_last(turned.segs.back(), length - present);
        turned = path::sub_path(turned, 0, position_at(turned, length));
        return Done{};
    });
    if (!changed) return Failure{changed.reason()};
    const auto geom = path::to_geom(*changed, entity);
    if (!geom) return Failure{std::string(bad_input)};
    return *geom;
}

Result<Geom> lengthen_object(const Entity& entity, P near, const Amount& amount) {
    const auto path = path::from_entity(entity);
    if (!path) return Failure{std::string(pick::has_path.refusal)};
    if (path->closed) return Failure{"Closed shapes cannot be lengthened."};
    double value = amount.value;
    if (amount.angle) {
        const Arc* arc = entity.as<Arc>();
        if (!arc) return Failure{"Angle requires an arc."};
        // Converts degrees to arc length, so the modes below need no special case: 90 degrees at
        // radius 2 become about 3.14.
        value *= pi / 180 * arc->r;
    }
    const double present = path::length(path->segs);
    // With a present length of 8, a delta of 2 gives 10, 150 percent gives 12, and a total of 5
    // gives 5.
    const double length = amount.mode == "Delta"     ? present + value
                          : amount.mode == "Percent" ? present * value / 100
                                                     : value;
    return with_length(entity, *path, length, path::start_is_nearer(*path, near));
}

/// Returns the geometry of an object after the user has dragged its end near the point `near`. The
/// end moves along its line or around its arc, to the position next to the point `to`.
Result<Geom> lengthen_to_point(const Entity& entity, P near, P to) {
    const auto path = path::from_entity(entity);
    if (!path) return Failure{std::string(pick::has_path.refusal)};
    const bool at_start = path::start_is_nearer(*path, near);
    // Reversed if the start is dragged, so that `a` is the fixed end in both cases.
    const PathSeg last =
        at_start ? path::reversed_segments({&path->segs.front(), 1}).front() : path->segs.back();
    const double turn = direction(to - last.c) - last.start;
    // The new length of this segment. For a line from (0,0) to (4,0), the point (6,3) is projected
    // onto the line and gives 6. For an arc, the angle is measured in the direction of its sweep.
    const double reach = last.arc ? full_turn_remainder(last.sweep < 0 ? -turn : turn) * last.r
                                  : dot(to - last.a, unit_towards(last.a, last.b));
    if (!(reach > 1e-10)) return Failure{"Cannot reverse the end segment."};
    // The other segments keep their lengths. As `reach` is positive, shortening never cuts into
    // them.
    const double length = path::length(path->segs) - last.length() + reach;
    return with_length(entity, *path, length, at_start);
}

void measure(const Answer& a) {
    const double length = path::length(path::from_entity(a.entity())->segs);
    std::string line = message("Current length: {}", format_fixed_decimals(length, 4));
    if (const Arc* arc = a.entity().as<Arc>()) {
        const double degrees = sweep_between(arc->a1, arc->a2) * 180 / pi;
        line += message(", included angle: {}°", format_fixed_decimals(degrees, 4));
    }
    a.say(std::move(line));
}

/// Gives an object its new geometry. If `changed` is a failure or a constraint forbids the change,
/// refuses the answer and returns false.
bool apply(const Answer& a, EntityIndex index, const Result<Geom>& changed) {
    const Outcome allowed = changed ? may_change_length(a, {index}) : changed.failure();
    if (!allowed) {
        a.refuse(allowed.reason());
        return false;
    }
    // Copied before `set_geom` replaces it, because `restate_cut` needs the old shape.
    const Geom before = a.document().entity(index)->geom;
    a.edit().set_geom(index, *changed);
    restate_cut(a, index, before);
    a.edit().end_step();
    return true;
}

/// Moves an end of an object to the point that the user has given. If the end can't go there,
/// refuses the answer and returns false.
bool drag_end(const Answer& a, const PickedObject& end) {
    const auto entity = picked_object(a.document(), end.index, {pick::unlocked});
    return apply(
        a, end.index,
        entity ? lengthen_to_point(**entity, end.at, a.point()) : Failure{entity.reason()});
}

Conversation drag_ends() {
    Prompt ask_end =
        ask::object("Select object near end to drag:")
            .that_is({{pick::unlocked.met, "Locked layer."}, pick::has_length, pick::open_path})
            .enter_ends();
    for (;;) {
        Answer a = co_await ask_end;
        const PickedObject end = a.object();
        Prompt next = ask::point("Specify new endpoint:").to(Goal::Curve).enter_ends();
        // Captures copies, because `a` is overwritten by the next answer. Uses the same
        // calculation as the final change, and shows nothing where that would fail.
        next.preview = [entity = a.entity(), end](P cursor) {
            const auto changed = lengthen_to_point(entity, end.at, cursor);
            return changed ? preview_shapes(*changed) : std::vector<Geom>{};
        };
        a = co_await next;
        while (!drag_end(a, end)) a = co_await next;
    }
}

// Only a delta may be zero or negative.
Prompt ask_amount(std::string_view mode) {
    constexpr std::string_view refusal = "Enter a number more than 0.";
    if (mode == "Delta") {
        return ask::number("Enter delta length (negative to shorten):", {"Angle"});
    }
    if (mode == "Percent") return ask::number("Enter percentage length:").above(0, refusal);
    return ask::number("Specify total length:", {"Angle"}).above(0, refusal);
}

Conversation change_objects(std::string_view mode) {
    Amount amount{mode};
    Prompt next = ask_amount(mode).enter_ends();
    Answer a = co_await next;
    if (a.chose("Angle")) {
        amount.angle = true;
        // The prompt is reused, so a total angle must still be more than 0.
        next.text = "Specify angle in degrees:";
        next.options.clear();
        a = co_await next;
    }
    amount.value = a.number();
    next = ask::object("Select an object to change (click near the end) or press Enter to finish:")
               .that_is({pick::unlocked, pick::has_length})
               .enter_ends();
    for (;;) {
        a = co_await next;
        // A percentage counts from the length at the time of the pick: 150 percent applied twice
        // to 8 gives 12, then 18.
        apply(a, a.object().index, lengthen_object(a.entity(), a.object().at, amount));
    }
}

}  // namespace

Conversation lengthen(CommandStart) {
    Prompt next =
        ask::object("Select an object to measure or", {"Delta", "Percent", "Total", "Dynamic"})
            .that_is({pick::has_length})
            .enter_ends();
    Answer a = co_await next;
    // An empty option means that an object was picked.
    while (a.option().empty()) {
        measure(a);
        a = co_await next;
    }
    if (a.chose("Dynamic")) co_return co_await drag_ends();
    co_await change_objects(a.option());
}

}  // namespace quv::commands
