#include "commands/old_prompts.h"

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/picks.h"

namespace quv::commands {
namespace {

/// A source point and where it shall come to lie.
struct Pair {
    P from, to;
};

/// Moves the first source onto its destination and turns the second towards its own.
Affine aligned(const Pair& first, const Pair& second, bool scaled) {
    const auto or_rightwards = [](P way) { return length(way) > 1e-12 ? way : P{1, 0}; };
    const P source = second.from - first.from, target = second.to - first.to;
    const P from = or_rightwards(source), to = or_rightwards(target);
    // Points that coincide name no length.
    const bool scales = scaled && from == source && to == target;
    const double divisor = scales ? dot(from, from) : length(from) * length(to);
    const double along = dot(from, to) / divisor, aside = cross(from, to) / divisor;
    const Affine turn{along, -aside, aside, along, 0, 0};
    return Affine::move(first.to) * turn * Affine::move(first.from * -1);
}

std::vector<Geom> band(P from, P to) { return shown(Line{from, to}); }

Conversation ask_scale(Picks picks, Pair first, Pair second) {
    Prompt next = old_ask::keyword("Scale objects based on alignment points? <N>", {"Yes", "No"});
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter() || a.chose("No") || a.chose("Yes")) {
            transform_objects(a.edit(), picks, aligned(first, second, a.chose("Yes")));
            co_return;
        }
        a.refuse();
    }
}

}  // namespace

Conversation align(CommandStart) {
    Prompt ask_objects = old_ask::objects();
    Picks picks;
    {
        OldAnswer a = co_await ask_objects;
        picks = editable_picks(a);
        if (picks.empty()) co_return;
    }

    std::optional<P> from, to;
    Prompt ask_from = old_ask::point("Specify first source point:");
    while (!from) {
        OldAnswer a = co_await ask_from;
        from = a.take_point();
    }
    Prompt ask_to = old_ask::point_from("Specify first destination point:", *from);
    ask_to.moving = picks;
    ask_to.live_transform = [=](P cursor) { return std::optional(Affine::move(cursor - *from)); };
    ask_to.preview = [=](P cursor) { return band(*from, cursor); };
    while (!to) {
        OldAnswer a = co_await ask_to;
        to = a.take_point();
    }
    const Pair first{*from, *to};

    from.reset();
    to.reset();
    Prompt ask_second = old_ask::point("Specify second source point or press Enter to just move:");
    while (!from) {
        OldAnswer a = co_await ask_second;
        if (a.enter()) {
            transform_objects(a.edit(), picks, Affine::move(first.to - first.from));
            co_return;
        }
        from = a.take_point();
    }
    Prompt ask_end = old_ask::point_from("Specify second destination point:", *from);
    ask_end.moving = picks;
    ask_end.live_transform = [=](P cursor) {
        return std::optional(aligned(first, {*from, cursor}, false));
    };
    ask_end.preview = [=](P cursor) { return band(*from, cursor); };
    for (;;) {
        OldAnswer a = co_await ask_end;
        if (const auto end = a.take_point()) {
            a.continue_with(ask_scale(std::move(picks), first, {*from, *end}));
            co_return;
        }
    }
}

}  // namespace quv::commands
