/*
 * Runs the commands that move, copy, rotate, scale and mirror picked objects. Each is a coroutine
 * that asks for the objects first, then for the points or values that define one Affine, while the
 * prompt previews the result at the cursor. At the end the transform goes either to the objects
 * that are still editable, through transform_objects(), or to copies, through add_copies().
 */
#include <algorithm>

#include "base/tasks.h"
#include "commands/annotate/ordinates.h"
#include "commands/constrained.h"
#include "commands/conversations.h"
#include "commands/modify/above_wipeouts.h"
#include "commands/picks.h"
#include "model/layouts/title_block.h"

namespace quv::commands {
namespace {

/// Adds copies of objects to the drawing, transformed by `by`. Works on all cores.
void add_copies(const Answer& a, const Picks& picks, const Affine& by) {
    tell_other_numbers(a, picks, by);
    EditContext& edit = a.edit();
    std::vector<std::uint32_t> groups;
    for (const EntityIndex index : picks) {
        const Entity* source = edit.document().entity(index);
        // A group is listed once for each of its picked members. Two sources in group 7 both look
        // up own_groups.at(7) below, so their copies stay together.
        if (source && source->group != 0) groups.push_back(source->group);
    }
    const auto own_groups = groups_for_copies(edit, groups);
    edit.expect_entities(picks.size());
    std::vector<Entity> copies = copies_of(edit.document(), picks);
    const auto transform = transforming(edit.document(), by);
    // Runs on several threads at once, so it may write to copies[i] alone and must only read
    // own_groups.
    const auto finish = [&](std::size_t i) {
        transform(copies[i]);
        layout::leave_title_block(copies[i]);
        if (copies[i].group != 0) copies[i].group = own_groups.at(copies[i].group);
    };
    tasks::for_each_index(copies.size(), finish, 256);
    // Needs the transformed copies, and has to come before the next line moves them away.
    raise_above_wipeouts(a.here(), copies);
    edit.add_entities(std::move(copies));
}

/// The objects that a command transforms, and the base point.
struct ObjectsAndBase {
    // Chosen before later prompts are answered, so commands that change these objects filter them
    // again with still_editable().
    Picks picks;
    P base;
};

Talk<ObjectsAndBase> objects_and_base_point() {
    Prompt ask_objects = ask::editable_objects();
    ObjectsAndBase from;
    from.picks = (co_await ask_objects).objects();
    from.base = co_await ask_point("Specify base point:");
    co_return from;
}

/// Returns the prompt `next` with a preview in which the objects follow the cursor.
/// `transform_to(cursor)` returns the transform for a position of the cursor.
template <class Transform>
Prompt follow_cursor(Prompt next, const ObjectsAndBase& from, const Transform& transform_to) {
    next.base = from.base;
    next.moving = from.picks;
    // Keeps its own copy of `transform_to`, as the prompt outlives this call. What that function
    // captures by reference must live on in the coroutine of the command.
    next.live_transform = [transform_to](P cursor) { return std::optional(transform_to(cursor)); };
    return next;
}

}  // namespace

Conversation move(CommandStart) {
    const ObjectsAndBase from = co_await objects_and_base_point();
    // Serves both the preview and the final move, so the two agree. From base (2, 3), the point
    // (5, 7) moves the objects by (3, 4).
    const auto way = [&](P to) { return Affine::move(to - from.base); };
    Prompt next = follow_cursor(ask::point("Specify second point:"), from, way);
    Answer a = co_await next;
    transform_objects(a, still_editable(a, from.picks), way(a.point()));
}

Conversation copy(CommandStart) {
    const ObjectsAndBase from = co_await objects_and_base_point();
    const auto way = [&](P to) { return Affine::move(to - from.base); };
    Prompt next = follow_cursor(
        ask::point("Specify second point or press Enter to finish:").enter_ends(), from, way);
    for (;;) {
        Answer a = co_await next;
        // Each copy is measured from the same base and the original objects, not from the copy
        // before: points 10 and 20 to the right of the base give copies at 10 and 20, not at 10
        // and 30.
        add_copies(a, from.picks, way(a.point()));
    }
}

Conversation rotate(CommandStart) {
    const ObjectsAndBase from = co_await objects_and_base_point();
    Prompt next = follow_cursor(ask::angle("Specify rotation angle:"), from, [&](P to) {
        return Affine::rotate(from.base, direction(to - from.base));
    });
    Answer a = co_await next;
    transform_objects(a, still_editable(a, from.picks), Affine::rotate(from.base, a.angle()));
}

Conversation scale(CommandStart) {
    const ObjectsAndBase from = co_await objects_and_base_point();
    // In the preview, the distance from the base to the cursor is the factor, so 2.5 units away
    // shows the objects 2.5 times as large. The minimum of 1e-9 keeps the factor above 0 when the
    // cursor is on the base point.
    Prompt next = follow_cursor(
        ask::distance("Specify scale factor:")
            .no_length()
            .above(0, "The scale factor must be more than 0."),
        from,
        [&](P to) { return Affine::scale(from.base, std::max(distance(from.base, to), 1e-9)); });
    Answer a = co_await next;
    transform_objects(a, still_editable(a, from.picks), Affine::scale(from.base, a.length()));
}

Conversation mirror(CommandStart) {
    Prompt ask_objects = ask::editable_objects();
    const Picks picks = (co_await ask_objects).objects();
    const P first = co_await ask_point("Specify first point of mirror line:");
    Prompt ask_second = ask::point("Specify second point of mirror line:").from(first);
    ask_second.moving = picks;
    ask_second.live_transform = [first](P cursor) -> std::optional<Affine> {
        // Two points that coincide define no mirror line, so there is no transform to preview.
        if (distance(first, cursor) <= 1e-9) return {};
        return Affine::mirror(first, cursor);
    };
    const P second = (co_await ask_second).point();
    const Affine by = Affine::mirror(first, second);
    Prompt ask_erase = ask::option("Erase source objects?", {"Yes", "No"}).with_default("No");
    Answer a = co_await ask_erase;
    if (a.chose("Yes")) {
        // Filtered once, so that the constraints are restated for exactly the objects that were
        // mirrored.
        const Picks mirrored = still_editable(a, picks);
        transform_objects(a, mirrored, by);
        restate_constraints(a, mirrored, constraints::mirror);
    } else {
        // The sources stay as they are, so they needn't be editable any more.
        add_copies(a, picks, by);
    }
}

}  // namespace quv::commands
