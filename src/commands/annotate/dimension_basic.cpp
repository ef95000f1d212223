#include <algorithm>
#include <cmath>

#include "commands/annotate/dimension.h"
#include "commands/conversations.h"

// DIMLINEAR and DIMALIGNED measure the distance between two points. DIMORDINATE measures one
// coordinate of a point.
namespace quv::commands {
namespace {

/// Returns whether a dimension between `a` and `b` is vertical or horizontal. The dimension is
/// vertical if its location `at` is to the left or right of the points, and horizontal if `at` is
/// above or below them.
DimKind kind_by_location(P a, P b, P at) {
    const bool beside = at.x < std::min(a.x, b.x) || at.x > std::max(a.x, b.x);
    const bool above_or_below = at.y < std::min(a.y, b.y) || at.y > std::max(a.y, b.y);
    if (beside != above_or_below) return beside ? DimKind::Vertical : DimKind::Horizontal;
    return std::abs(b.x - a.x) >= std::abs(b.y - a.y) ? DimKind::Horizontal : DimKind::Vertical;
}

Dim linear(P a, P b, P at, bool aligned) {
    const DimKind kind = aligned ? DimKind::Aligned : kind_by_location(a, b, at);
    return {.kind = kind, .a = a, .b = b, .loc = at};
}

Dim ordinate(P feature, P at) {
    Dim dim{.kind = DimKind::Ordinate, .a = feature, .b = feature, .loc = at};
    dim.axis_y = dim.leads_along_x();
    return dim;
}

}  // namespace

Conversation dim_linear(CommandStart start) {
    const bool aligned = start.name == "DIMALIGNED";
    const P first = co_await ask_point("Specify first extension line origin:");
    const P second = co_await ask_point("Specify second extension line origin:", first);
    Prompt next = ask::point("Specify dimension line location:");
    auto build = [&](P at) { return linear(first, second, at, aligned); };
    co_await place_dimension(next, build);
}

Conversation dim_ordinate(CommandStart) {
    Prompt next = ask::point("Specify feature location:").enter_ends();
    const P feature = (co_await next).point();
    next = ask::point("Specify leader endpoint:").from(feature).enter_ends();
    auto build = [&](P at) { return ordinate(feature, at); };
    co_await place_dimension(next, build);
}

}  // namespace quv::commands
