#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "commands/picks.h"

namespace quv::commands {
namespace {

/// A source point on the objects, and the destination to which ALIGN moves this point.
struct Pair {
    P from, to;
};

/// Returns the transform that moves the first source point onto the first destination. It also
/// rotates the objects about the first destination, so that the second source point lies in the
/// direction of the second destination. If `scaled` is true, it also scales the objects, so that
/// the second source point lies exactly on the second destination.
Affine aligned(const Pair& first, const Pair& second, bool scaled) {
    const auto or_rightwards = [](P way) { return length(way) > 1e-12 ? way : P{1, 0}; };
    const P source = second.from - first.from, target = second.to - first.to;
    const P from = or_rightwards(source), to = or_rightwards(target);
    // If both source points or both destinations coincide, there is no length to scale by.
    const bool scales = scaled && from == source && to == target;
    const double divisor = scales ? dot(from, from) : length(from) * length(to);
    const double along = dot(from, to) / divisor, aside = cross(from, to) / divisor;
    const Affine turn{along, -aside, aside, along, 0, 0};
    return Affine::move(first.to) * turn * Affine::move(first.from * -1);
}

std::vector<Geom> band(P from, P to) { return preview_shapes(Line{from, to}); }

}  // namespace

Conversation align(CommandStart) {
    Prompt next = ask::editable_objects();
    const Picks picks = (co_await next).objects();
    const P from = co_await ask_point("Specify first source point:");
    next = ask::point("Specify first destination point:").from(from);
    next.moving = picks;
    next.live_transform = [=](P cursor) { return std::optional(Affine::move(cursor - from)); };
    next.preview = [=](P cursor) { return band(from, cursor); };
    const P to = (co_await next).point();
    const Pair first{from, to};

    next = ask::point("Specify second source point or press Enter to just move:").or_enter();
    Answer a = co_await next;
    if (a.enter()) {
        transform_objects(a, still_editable(a, picks), Affine::move(to - from));
        co_return;
    }
    const P turned = a.point();
    next = ask::point("Specify second destination point:").from(turned);
    next.moving = picks;
    next.live_transform = [=](P cursor) {
        return std::optional(aligned(first, {turned, cursor}, false));
    };
    next.preview = [=](P cursor) { return band(turned, cursor); };
    const P end = (co_await next).point();
    const Pair second{turned, end};

    next = ask::option("Scale objects based on alignment points? <N>", {"Yes", "No"})
               .with_default("No");
    a = co_await next;
    transform_objects(a, still_editable(a, picks), aligned(first, second, a.chose("Yes")));
}

}  // namespace quv::commands
