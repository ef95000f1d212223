#include "commands/old_prompts.h"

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
    std::optional<P> first, second, at;
    Prompt ask_first = old_ask::point("Specify first extension line origin:");
    while (!first) {
        OldAnswer a = co_await ask_first;
        first = a.take_point();
    }
    Prompt ask_second = old_ask::point_from("Specify second extension line origin:", *first);
    while (!second) {
        OldAnswer a = co_await ask_second;
        second = a.take_point();
    }
    Prompt ask_location = old_ask::point("Specify dimension line location:");
    ask_location.preview = [=](P cursor) {
        return shown(Shared<Dim>(linear(*first, *second, cursor, aligned)));
    };
    while (!at) {
        OldAnswer a = co_await ask_location;
        at = a.take_point();
        if (at) add_dimension_entity(a, linear(*first, *second, *at, aligned));
    }
}

namespace {

std::optional<Dim> radial(const Entity* entity, bool diameter) {
    Dim dim;
    dim.kind = diameter ? DimKind::Diameter : DimKind::Radius;
    if (const Circle* circle = entity ? entity->as<Circle>() : nullptr) {
        dim.c = circle->c;
        dim.r = circle->r;
    } else if (const Arc* arc = entity ? entity->as<Arc>() : nullptr) {
        dim.c = arc->c;
        dim.r = arc->r;
    } else {
        return {};
    }
    return dim;
}

}  // namespace

Conversation dim_radius(CommandStart start) {
    const bool diameter = start.name == "DIMDIAMETER";
    std::optional<Dim> dim;
    Prompt ask_object = old_ask::object("Select arc or circle:");
    while (!dim) {
        OldAnswer a = co_await ask_object;
        if (!a.object()) {
            a.refuse();
            continue;
        }
        dim = radial(a.document().entity(a.object()->index), diameter);
        if (!dim) a.refuse("Pick an arc or circle.");
    }
    Prompt ask_location = old_ask::point("Specify dimension line location:");
    ask_location.preview = [dim = *dim](P cursor) {
        Dim there = dim;
        there.loc = cursor;
        return shown(Shared<Dim>(there));
    };
    for (;;) {
        OldAnswer a = co_await ask_location;
        if (const auto at = a.take_point()) {
            dim->loc = *at;
            add_dimension_entity(a, *dim);
            co_return;
        }
    }
}

}  // namespace quv::commands
