#include <algorithm>
#include <cmath>

#include "commands/annotate/dimension.h"
#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {
namespace {

/// Horizontal or vertical, by the side of the points on which the location lies.
DimKind kind_by_location(P a, P b, P at) {
    const bool beside = at.x < std::min(a.x, b.x) || at.x > std::max(a.x, b.x);
    const bool above_or_below = at.y < std::min(a.y, b.y) || at.y > std::max(a.y, b.y);
    if (beside != above_or_below) return beside ? DimKind::Vertical : DimKind::Horizontal;
    return std::abs(b.x - a.x) >= std::abs(b.y - a.y) ? DimKind::Horizontal : DimKind::Vertical;
}

Dim linear(P a, P b, P at, bool aligned) {
    Dim dim;
    dim.kind = aligned ? DimKind::Aligned : kind_by_location(a, b, at);
    dim.a = a;
    dim.b = b;
    dim.loc = at;
    return dim;
}

}  // namespace

Conversation dim_linear(CommandStart start) {
    const bool aligned = start.name == "DIMALIGNED";
    const P first = co_await ask_point("Specify first extension line origin:");
    const P second = co_await ask_point("Specify second extension line origin:", first);
    Prompt next = ask::point("Specify dimension line location:");
    next.preview = [=](P cursor) {
        return shown(Shared<Dim>(linear(first, second, cursor, aligned)));
    };
    Answer a = co_await next;
    add_dimension_entity(a, linear(first, second, a.point(), aligned));
}

namespace {

/// An arc or a circle with its radius.
Dim radial(const Entity& entity, bool diameter) {
    Dim dim;
    dim.kind = diameter ? DimKind::Diameter : DimKind::Radius;
    const Circle* circle = entity.as<Circle>();
    const Arc* arc = entity.as<Arc>();
    dim.c = circle ? circle->c : arc->c;
    dim.r = circle ? circle->r : arc->r;
    return dim;
}

}  // namespace

Conversation dim_radius(CommandStart start) {
    Prompt ask_object = ask::object("Select arc or circle:")
                            .that_is({pick::a<Arc, Circle>("Pick an arc or circle.")});
    Answer a = co_await ask_object;
    Dim dim = radial(a.entity(), start.name == "DIMDIAMETER");
    Prompt next = ask::point("Specify dimension line location:");
    next.preview = [&](P cursor) {
        Dim there = dim;
        there.loc = cursor;
        return shown(Shared<Dim>(there));
    };
    dim.loc = (co_await next).point();
    add_dimension_entity(a, dim);
}

}  // namespace quv::commands
