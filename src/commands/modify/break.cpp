#include "commands/old_prompts.h"

#include "commands/conversations.h"
#include "commands/modify/pick_checks.h"

namespace quv::commands {
namespace {

using Pieces = Result<std::vector<Path>>;

/// A closed path runs on from t2 to its start.
Path without_start(const Path& path, double t) {
    Path opened = path::sub_path(path, t, path.end());
    const Path rest = path::sub_path(path, 0, t);
    opened.segs.insert(opened.segs.end(), rest.segs.begin(), rest.segs.end());
    return opened;
}

Pieces split_at(const Path& path, double t) {
    if (path.closed) {
        if (path.segs.size() == 1) {
            return Failure{"A circle cannot be broken at one point. Use BREAK with two points."};
        }
        return std::vector{without_start(path, t)};
    }
    if (t <= 1e-9 || t >= path.end() - 1e-9) {
        return Failure{"That point is at an end, so there is nothing to break."};
    }
    return std::vector{path::sub_path(path, 0, t), path::sub_path(path, t, path.end())};
}

/// Takes out what lies between: on a closed path from the first point forwards to
/// the second.
Pieces cut_out(const Path& path, double first, double second) {
    if (path.closed) {
        const double gap = std::abs(first - second);
        const bool same = gap < 1e-9 || gap > path.end() - 1e-9;  // on both sides of the start
        return same ? split_at(path, first) : std::vector{path::sub_path(path, second, first)};
    }
    const auto [from, to] = std::minmax(first, second);
    std::vector<Path> pieces;
    if (from > 1e-9) pieces.push_back(path::sub_path(path, 0, from));
    if (to < path.end() - 1e-9) pieces.push_back(path::sub_path(path, to, path.end()));
    return pieces;
}

/// Breaks the object between two places, or at the only one. False: refused.
bool try_break(const OldAnswer& a, EntityIndex index, P first, std::optional<P> second) {
    const auto object = picked_object(a.document(), index, {pick::has_path});
    if (!object) {
        a.refuse(object.reason());
        return false;
    }
    const Path path = *path::from_entity(**object);
    const double from = path::nearest_param(path.segs, first);
    const Pieces pieces = second ? cut_out(path, from, path::nearest_param(path.segs, *second))
                                 : split_at(path, from);
    if (!pieces) {
        a.refuse(pieces.reason());
        return false;
    }
    a.edit().replace_with_paths(index, *pieces);
    return true;
}

/// The object, or nothing when the answer was refused.
std::optional<PickedObject> take_object(const OldAnswer& a) {
    if (!a.object()) {
        a.refuse();
        return {};
    }
    const auto object =
        picked_object(a.document(), a.object()->index, {pick::has_path, pick::unlocked});
    if (!object) {
        a.refuse(object.reason());
        return {};
    }
    return *a.object();
}

Conversation with_object(Conversation (*then)(PickedObject)) {
    Prompt next = old_ask::object("Select object:");
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (const auto object = take_object(a)) {
            a.continue_with(then(*object));
            co_return;
        }
    }
}

Conversation between_points(PickedObject object) {
    std::optional<P> first = object.at;
    for (;;) {
        Prompt next = old_ask::point("Specify first break point:");
        if (first) {
            next = old_ask::point_from("Specify second break point or", *first);
            next.options = {"First"};
        }
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (a.chose("First")) {
            first.reset();
        } else if (const auto point = a.take_point()) {
            if (first && try_break(a, object.index, *first, *point)) co_return;
            if (!first) first = point;
        }
    }
}

Conversation at_point(PickedObject object) {
    Prompt next = old_ask::point("Specify break point:");
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        const auto point = a.take_point();
        if (point && try_break(a, object.index, *point, {})) co_return;
    }
}

}  // namespace

Conversation break_object(CommandStart) { return with_object(between_points); }
Conversation break_at_point(CommandStart) { return with_object(at_point); }

}  // namespace quv::commands
