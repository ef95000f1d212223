/*
 * Asks for a first corner and then repeats the second question until a corner gives a rectangle
 * that can be built. The answers collect in one Draft, which the small conversations fill by
 * reference. Draft::build turns it into a polyline both for the preview and for the final entity,
 * so both follow the same rules. The options change only the Draft, and the drawing is edited
 * once, at the end.
 */
#include <cmath>

#include "commands/conversations.h"
#include "commands/draw/preview.h"

namespace quv::commands {
namespace {

struct Draft {
    P corner;
    std::optional<double> length, width;  // side lengths along the rotated x and y axes
    double rotation = 0;
    double corner_size = 0;
    bool rounded = false;

    std::optional<Pline> build(P other) const;
    /// Returns the area by which chamfers or fillets at the four corners make the rectangle
    /// smaller.
    double cut_off() const { return corner_size * corner_size * (rounded ? 4 - pi : 2); }
};

/// Returns the rectangle from `corner` to `other`. If the user has set a length or width, `other`
/// only gives the direction. Returns nothing if the sides are too short for the chamfers or
/// fillets.
std::optional<Pline> Draft::build(P other) const {
    const P along = at_angle(rotation);
    const P way = other - corner;
    // The signs of x and y tell on which side of the corner the rectangle lies along each rotated
    // axis. Only their sizes shape the local outline.
    double x = dot(way, along), y = dot(way, left_of(along));
    if (length) x = std::copysign(std::abs(*length), x);
    if (width) y = std::copysign(std::abs(*width), y);
    const double w = std::abs(x), h = std::abs(y), m = corner_size;
    // With a corner size of 5, a 10 by 20 rectangle is refused, because the two cuts would use up
    // the whole short side.
    if (w < 1e-10 || h < 1e-10 || 2 * m >= std::min(w, h)) return {};

    std::vector<P> local;
    std::vector<double> bulges;
    if (m == 0) {
        local = {{0, 0}, {w, 0}, {w, h}, {0, h}};
    } else {
        local = {{0, m}, {m, 0}, {w - m, 0}, {w, m}, {w, h - m}, {w - m, h}, {m, h}, {0, h - m}};
        // A bulge is the tangent of a quarter of the arc's angle, so a 90 degree fillet needs
        // tan(pi / 8). If just one of x and y is negative, the outline is mirrored and runs
        // clockwise, so the bulge must change sign too.
        const double quarter = std::copysign(std::tan(pi / 8), x * y);
        // The points come in pairs: the segment that leaves the first point cuts a corner, and the
        // one that leaves the second is a straight side.
        for (int i = 0; i < 4; ++i) {
            bulges.push_back(rounded ? quarter : 0);
            bulges.push_back(0);
        }
    }
    for (P& p : local) {
        p = corner + along * std::copysign(p.x, x) + left_of(along) * std::copysign(p.y, y);
    }
    return Pline{local, bulges, true};
}

Talk<double> ask_size(const char* question) {
    Prompt next = ask::number(question).above(0);
    co_return (co_await next).number();
}

Conversation ask_area(Draft& draft) {
    const double area = co_await ask_size("Enter area in square drawing units:");
    draft.length = co_await ask_size("Specify length:");
    // The cut corners are added back, so that the finished shape has the requested area. With area
    // 100, length 10 and chamfers of 1, the width is (100 + 2) / 10 = 10.2. The corner size can't
    // change after this, as it is asked for only before the first corner.
    draft.width = (area + draft.cut_off()) / *draft.length;
}

Conversation ask_dimensions(Draft& draft) {
    draft.length = co_await ask_size("Specify length:");
    draft.width = co_await ask_size("Specify width:");
}

Conversation ask_rotation(Draft& draft) {
    Prompt next = ask::number("Specify angle in degrees:");
    draft.rotation = (co_await next).angle();
}

Conversation ask_corners(Draft& draft, bool rounded) {
    Prompt next =
        ask::number(rounded ? "Specify fillet radius:" : "Specify equal chamfer distances:")
            .at_least(0);
    draft.corner_size = (co_await next).number();
    draft.rounded = rounded;
}

}  // namespace

Conversation rectangle(CommandStart) {
    Draft draft;
    Prompt ask_first = ask::point("Specify first corner or", {"Chamfer", "Fillet"});
    Answer first = co_await ask_first;
    while (!first.is_point()) {
        co_await ask_corners(draft, first.chose("Fillet"));
        first = co_await ask_first;
    }
    draft.corner = first.point();
    Prompt next = ask::opposite_corner("Specify other corner or", draft.corner,
                                       {"Area", "Dimensions", "Rotation"});
    // The draft is captured by reference, so the preview follows each option that is answered
    // later.
    next.preview = [&](P cursor) { return preview_shapes(draft.build(cursor)); };
    for (;;) {
        Answer a = co_await next;
        if (a.chose("Area")) {
            co_await ask_area(draft);
        } else if (a.chose("Dimensions")) {
            co_await ask_dimensions(draft);
        } else if (a.chose("Rotation")) {
            co_await ask_rotation(draft);
            next.turned = draft.rotation;
        } else if (const auto shape = draft.build(a.point())) {
            a.edit().add_new_entity(*shape);
            co_return;
        } else {
            a.refuse("Rectangle is too small for the chosen corners.");
        }
    }
}

}  // namespace quv::commands
