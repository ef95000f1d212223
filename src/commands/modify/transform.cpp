#include <algorithm>

#include "base/tasks.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// Adds transformed copies: made on all cores, stored in the order of the picks.
void add_copies(EditContext& edit, const Picks& picks, const Affine& by) {
    constexpr std::size_t batch_size = 65536;
    std::vector<Entity> batch;
    for (std::size_t first = 0; first < picks.size(); first += batch_size) {
        batch.resize(std::min(batch_size, picks.size() - first));
        tasks::for_each_index(
            batch.size(),
            [&](std::size_t i) {
                const Entity* source = edit.document().entity(picks[first + i]);
                batch[i] = source ? *source : Entity{.hidden = Entity::EmptySlot};
                if (source) geom::transform_entity(batch[i], by);
            },
            256);
        for (Entity& copy : batch) {
            if (copy.live()) edit.add_entity(std::move(copy));
        }
    }
}

/// The objects and the base point that a transform starts from.
struct Grip {
    Picks picks;
    P base;
};

/// Asks for objects and a base point, then goes on with `then`.
Conversation with_base_point(Conversation (*then)(Grip)) {
    Grip grip;
    Prompt ask_objects = ask::objects();
    while (grip.picks.empty()) {
        Answer a = co_await ask_objects;
        if (!take_picks(a, grip.picks)) co_return;
    }
    Prompt ask_base = ask::point("Specify base point:");
    for (;;) {
        Answer a = co_await ask_base;
        if (const auto base = a.take_point()) {
            grip.base = *base;
            a.continue_with(then(std::move(grip)));
            co_return;
        }
    }
}

/// A question whose answer the objects already follow.
template <class Transform>
Prompt follow_cursor(Prompt next, const Grip& grip, const Transform& transform_to) {
    next.base = grip.base;
    next.moving = grip.picks;
    next.live_transform = [transform_to](P cursor) { return std::optional(transform_to(cursor)); };
    return next;
}

Conversation move_to(Grip grip) {
    const auto way = [base = grip.base](P to) { return Affine::move(to - base); };
    Prompt next = follow_cursor(ask::point("Specify second point:"), grip, way);
    for (;;) {
        Answer a = co_await next;
        if (const auto to = a.take_point()) {
            transform_objects(a.edit(), grip.picks, way(*to));
            co_return;
        }
    }
}

Conversation copy_to(Grip grip) {
    const auto way = [base = grip.base](P to) { return Affine::move(to - base); };
    Prompt next =
        follow_cursor(ask::point("Specify second point or press Enter to finish:"), grip, way);
    for (;;) {
        Answer a = co_await next;
        if (a.enter()) co_return;
        if (const auto to = a.take_point()) add_copies(a.edit(), grip.picks, way(*to));
    }
}

Conversation rotate_to(Grip grip) {
    const auto turn = [base = grip.base](P to) {
        return Affine::rotate(base, direction(to - base));
    };
    Prompt next = follow_cursor(ask::distance("Specify rotation angle:"), grip, turn);
    for (;;) {
        Answer a = co_await next;
        if (a.number()) {
            transform_objects(a.edit(), grip.picks,
                              Affine::rotate(grip.base, *a.number() * pi / 180));
            co_return;
        }
        if (const auto to = a.take_point()) {
            transform_objects(a.edit(), grip.picks, turn(*to));
            co_return;
        }
    }
}

Conversation scale_to(Grip grip) {
    const auto live = [base = grip.base](P to) {
        return Affine::scale(base, std::max(distance(base, to), 1e-9));
    };
    Prompt next = follow_cursor(ask::distance("Specify scale factor:"), grip, live);
    for (;;) {
        Answer a = co_await next;
        if (!a.point() && !a.number()) {
            a.refuse();
            continue;
        }
        const double factor = a.number() ? *a.number() : distance(grip.base, *a.point());
        if (factor > 0) {
            transform_objects(a.edit(), grip.picks, Affine::scale(grip.base, factor));
            co_return;
        }
        a.refuse("The scale factor must be more than 0.");
    }
}

}  // namespace

Conversation move_or_copy(CommandStart start) {
    return with_base_point(start.name == "COPY" ? copy_to : move_to);
}
Conversation rotate(CommandStart) { return with_base_point(rotate_to); }
Conversation scale(CommandStart) { return with_base_point(scale_to); }

Conversation mirror(CommandStart) {
    Picks picks;
    Prompt ask_objects = ask::objects();
    while (picks.empty()) {
        Answer a = co_await ask_objects;
        if (!take_picks(a, picks)) co_return;
    }
    std::optional<P> first, second;
    Prompt ask_first = ask::point("Specify first point of mirror line:");
    while (!first) {
        Answer a = co_await ask_first;
        first = a.take_point();
    }
    Prompt ask_second = ask::point_from("Specify second point of mirror line:", *first);
    ask_second.moving = picks;
    ask_second.live_transform = [from = *first](P cursor) -> std::optional<Affine> {
        if (distance(from, cursor) <= 1e-9) return {};
        return Affine::mirror(from, cursor);
    };
    while (!second) {
        Answer a = co_await ask_second;
        second = a.take_point();
    }
    const Affine by = Affine::mirror(*first, *second);
    Prompt ask_erase = ask::keyword("Erase source objects?", {"Yes", "No"});
    for (;;) {
        Answer a = co_await ask_erase;
        if (a.chose("Yes")) {
            transform_objects(a.edit(), picks, by);
            co_return;
        }
        if (a.enter() || a.chose("No")) {
            add_copies(a.edit(), picks, by);
            co_return;
        }
        a.refuse();
    }
}

}  // namespace quv::commands
