#include "commands/old_prompts.h"

#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/modify/path_edit.h"
#include "commands/modify/pick_checks.h"

namespace quv::commands {
namespace {

struct Amount {
    std::string_view mode;  // the option that was chosen
    double value = 0;
    bool angle = false;
};

/// Lets the last segment grow by a length.
Outcome grow_last(PathSeg& last, double by) {
    const double length = last.length();
    if (!(length >= 1e-12)) return Failure{"That end has no direction to grow in."};
    const double factor = (length + by) / length;
    if (!last.arc) {
        last.b = last.at(factor);
        return Done{};
    }
    if (!(std::abs(last.sweep * factor) < 2 * pi)) {
        return Failure{"The arc would go all the way around."};
    }
    last.sweep *= factor;
    return Done{};
}

/// The position at a distance from the start.
double position_at(const Path& path, double way) {
    std::size_t i = 0;
    while (i + 1 < path.segs.size() && way > path.segs[i].length()) {
        way -= path.segs[i++].length();
    }
    const double length = path.segs[i].length();
    const double share = length > 0 ? std::clamp(way / length, 0.0, 1.0) : 0;
    return static_cast<double>(i) + share;
}

Result<Geom> with_length(const Path& path, double length, bool at_start) {
    if (!(length > 1e-9) || !std::isfinite(length)) {
        return Failure{"That would leave nothing of the object."};
    }
    const auto changed = change_end(path, at_start, [&](Path& turned) -> Outcome {
        const double present = path::length(turned.segs);
        if (length >= present) return grow_last(turned.segs.back(), length - present);
        turned = path::sub_path(turned, 0, position_at(turned, length));
        return Done{};
    });
    if (!changed) return Failure{changed.reason()};
    const auto geom = path::to_geom(*changed);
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
        value *= pi / 180 * arc->r;
    }
    const double present = path::length(path->segs);
    const double length = amount.mode == "Delta"     ? present + value
                          : amount.mode == "Percent" ? present * value / 100
                                                     : value;
    return with_length(*path, length, path::start_is_nearer(*path, near));
}

/// Drags the end near one point to another: along its line, or around its arc.
Result<Geom> lengthen_to_point(const Entity& entity, P near, P to) {
    const auto path = path::from_entity(entity);
    if (!path) return Failure{std::string(pick::has_path.refusal)};
    const bool at_start = path::start_is_nearer(*path, near);
    const PathSeg last =
        at_start ? path::reversed_segments({&path->segs.front(), 1}).front() : path->segs.back();
    const double turn = direction(to - last.c) - last.start;
    const double reach = last.arc ? full_turn_remainder(last.sweep < 0 ? -turn : turn) * last.r
                                  : dot(to - last.a, unit_towards(last.a, last.b));
    if (!(reach > 1e-10)) return Failure{"Cannot reverse the end segment."};
    return with_length(*path, path::length(path->segs) - last.length() + reach, at_start);
}

void measure(const OldAnswer& a, EntityIndex index) {
    const auto object = picked_object(a.document(), index, {pick::has_length});
    if (!object) return a.refuse(object.reason());
    const double length = path::length(path::from_entity(**object)->segs);
    std::string line = message("Current length: {}", format_fixed_decimals(length, 4));
    if (const Arc* arc = (*object)->as<Arc>()) {
        const double degrees = sweep_between(arc->a1, arc->a2) * 180 / pi;
        line += message(", included angle: {}°", format_fixed_decimals(degrees, 4));
    }
    a.say(std::move(line));
}

/// Puts the result in the object's place. False: refused.
bool apply(const OldAnswer& a, EntityIndex index, const Result<Geom>& changed) {
    if (!changed) {
        a.refuse(changed.reason());
        return false;
    }
    a.edit().set_geom(index, *changed);
    return true;
}

/// The object whose end is dragged, or nothing when the answer was refused.
std::optional<PickedObject> take_end(const OldAnswer& a) {
    if (!a.object()) {
        a.refuse(a.point() ? "Select an endpoint." : bad_input);
        return {};
    }
    const PickRule unlocked{pick::unlocked.met, "Locked layer."};
    const auto object =
        picked_object(a.document(), a.object()->index,
                      {unlocked, pick::has_length, pick::open_path}, "Missing object.");
    if (!object) {
        a.refuse(object.reason());
        return {};
    }
    return *a.object();
}

Conversation drag_ends() {
    std::optional<PickedObject> held;
    std::function<std::vector<Geom>(P)> preview;
    for (;;) {
        Prompt next = old_ask::object("Select object near end to drag:");
        if (held) {
            next = old_ask::point("Specify new endpoint:");
            next.preview = preview;
        }
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (!held) {
            held = take_end(a);
            if (!held) continue;
            preview = [entity = *a.document().entity(held->index), at = held->at](P cursor) {
                const auto changed = lengthen_to_point(entity, at, cursor);
                return changed ? shown(*changed) : std::vector<Geom>{};
            };
        } else if (const auto to = a.take_point()) {
            const Entity* entity = a.document().entity(held->index);
            if (!entity) {
                a.refuse("Missing object.");
            } else if (apply(a, held->index, lengthen_to_point(*entity, held->at, *to))) {
                held.reset();
            }
        }
    }
}

Conversation change_objects(Amount amount) {
    Prompt next = old_ask::object(
        "Select an object to change (click near the end) or press Enter to finish:");
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        const PickedObject* pick = a.object();
        if (!pick) {
            a.refuse();
            continue;
        }
        const auto object =
            picked_object(a.document(), pick->index, {pick::unlocked, pick::has_length});
        if (!object) {
            a.refuse(object.reason());
            continue;
        }
        apply(a, pick->index, lengthen_object(**object, pick->at, amount));
    }
}

Conversation ask_amount(std::string_view mode) {
    Amount amount{mode};
    Prompt next = old_ask::number(mode == "Delta"     ? "Enter delta length (negative to shorten):"
                                  : mode == "Percent" ? "Enter percentage length:"
                                                      : "Specify total length:");
    if (mode != "Percent") next.options = {"Angle"};
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (a.chose("Angle")) {
            amount.angle = true;
            next = old_ask::number("Specify angle in degrees:");
        } else if (!a.number()) {
            a.refuse();
        } else if (mode != "Delta" && !(*a.number() > 0)) {
            a.refuse("Enter a number more than 0.");
        } else {
            amount.value = *a.number();
            a.continue_with(change_objects(amount));
            co_return;
        }
    }
}

}  // namespace

Conversation lengthen(CommandStart) {
    Prompt next = old_ask::object("Select an object to measure or");
    next.options = {"Delta", "Percent", "Total", "Dynamic"};
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (a.object()) {
            measure(a, a.object()->index);
        } else if (a.chose("Dynamic")) {
            a.continue_with(drag_ends());
            co_return;
        } else if (const auto* mode = std::get_if<Option>(&a.input())) {
            a.continue_with(ask_amount(mode->keyword));
            co_return;
        } else {
            a.refuse();
        }
    }
}

}  // namespace quv::commands
