#include <algorithm>

#include "commands/annotate/dimension.h"
#include "commands/conversations.h"

// Dimensions of arcs and circles.
namespace quv::commands {

Dim radial_dimension(const Entity& arc_or_circle, bool diameter) {
    const Circle* circle = arc_or_circle.as<Circle>();
    const Arc* arc = arc_or_circle.as<Arc>();
    return {.kind = diameter ? DimKind::Diameter : DimKind::Radius,
            .c = circle ? circle->c : arc->c,
            .r = circle ? circle->r : arc->r};
}

Conversation dim_radius(CommandStart start) {
    Prompt next = ask::object("Select arc or circle:")
                      .that_is({pick::a<Arc, Circle>("Pick an arc or circle.")});
    Answer a = co_await next;
    Dim dim = radial_dimension(a.entity(), start.name == "DIMDIAMETER");
    auto build = [&](P at) {
        dim.loc = at;
        return dim;
    };
    next = ask::point("Specify dimension line location:");
    co_await place_dimension(next, build);
}

Conversation dim_jogged(CommandStart) {
    Prompt next = ask::object("Select arc or circle:")
                      .that_is({pick::a<Arc, Circle>("Pick an arc or circle.")})
                      .enter_ends();
    Answer a = co_await next;
    Dim dim = radial_dimension(a.entity(), false);
    next = ask::point("Specify center location override:").enter_ends();
    dim.jog = (co_await next).point();
    auto build = [&](P at) {
        dim.loc = at;
        return dim;
    };
    next = ask::point("Specify dimension line location:").enter_ends();
    co_await place_dimension(next, build);
}

Conversation dim_arc(CommandStart) {
    Prompt next =
        ask::object("Select arc segment:").that_is({pick::a<Arc>("Pick an arc.")}).enter_ends();
    Answer a = co_await next;
    const Arc arc = *a.entity().as<Arc>();
    auto build = [&](P at) {
        return Dim{.kind = DimKind::Angular,
                   .c = arc.c,
                   .r = std::max(distance(arc.c, at), 0.2 * arc.r),
                   .a1 = arc.a1,
                   .a2 = arc.a2,
                   .l1 = arc.r,
                   .l2 = arc.r,
                   .arclen = true,
                   .ar = arc.r};
    };
    next = ask::point("Specify arc length dimension location:").enter_ends();
    co_await place_dimension(next, build);
}

}  // namespace quv::commands
