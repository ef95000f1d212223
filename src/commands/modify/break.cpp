#include "commands/constrained.h"
#include "commands/conversations.h"
#include "model/geometry/geom.h"
#include "model/geometry/path.h"

namespace quv::commands {
namespace {

using Pieces = Result<std::vector<Path>>;

/// Opens a closed path at the position `t`. The result begins and ends at this position.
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
    if (t == 0 || t == path.end()) {
        return Failure{"That point is at an end, so there is nothing to break."};
    }
    return std::vector{path::sub_path(path, 0, t), path::sub_path(path, t, path.end())};
}

/// Returns what is left of a path after the part between two positions was removed. On a closed
/// path, the part from `first` forwards to `second` is removed.
Pieces cut_out(const Path& path, double first, double second) {
    if (path.closed) {
        if (path::is_one_place(path, first, second)) return split_at(path, first);
        return std::vector{path::sub_path(path, second, first)};
    }
    const auto [from, to] = std::minmax(first, second);
    std::vector<Path> pieces;
    if (from > 0) pieces.push_back(path::sub_path(path, 0, from));
    if (to < path.end()) pieces.push_back(path::sub_path(path, to, path.end()));
    return pieces;
}

/// Breaks an object between two points, or splits it at the first point if there is no second one.
/// If that is impossible, refuses the answer and returns false.
bool try_break(const Answer& a, EntityIndex index, P first, std::optional<P> second) {
    const auto object = picked_object(a.document(), index, {pick::has_path, pick::unlocked});
    if (!object) {
        a.refuse(object.reason());
        return false;
    }
    const Geom whole = geom::reaching_beyond(**object, BBox::around(first, second.value_or(first)));
    const Path path = *path::from_geom(whole);
    const double from = path::nearest_param(path.segs, first);
    const Pieces pieces = second ? cut_out(path, from, path::nearest_param(path.segs, *second))
                                 : split_at(path, from);
    if (!pieces) {
        a.refuse(pieces.reason());
        return false;
    }
    if ((*object)->is_construction_line()) a.edit().set_geom(index, whole);
    const auto left = leave_pieces(a, index, *pieces);
    if (!left) a.refuse(left.reason());
    return bool(left);
}

Prompt ask_object() {
    return ask::object("Select object:").that_is({pick::has_path, pick::unlocked}).enter_ends();
}

}  // namespace

Conversation break_object(CommandStart) {
    Prompt next = ask_object();
    const PickedObject object = (co_await next).object();
    P first = object.at;
    for (;;) {
        next = ask::point("Specify second break point or", {"First"})
                   .from(first)
                   .to(Goal::Curve)
                   .enter_ends();
        Answer a = co_await next;
        if (a.is_point()) {
            if (try_break(a, object.index, first, a.point())) co_return;
        } else {
            next = ask::point("Specify first break point:").to(Goal::Curve).enter_ends();
            first = (co_await next).point();
        }
    }
}

Conversation break_at_point(CommandStart) {
    Prompt next = ask_object();
    const PickedObject object = (co_await next).object();
    next = ask::point("Specify break point:").to(Goal::Curve).enter_ends();
    Answer a = co_await next;
    while (!try_break(a, object.index, a.point(), {})) a = co_await next;
}

}  // namespace quv::commands
