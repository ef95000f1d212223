/*
 * Converts the pointer to drawing coordinates and, while ortho is on, moves a point onto one of
 * two axes through a base point: the nearer axis of the isoplane, or else the horizontal or
 * vertical one.
 */
#include "app/app.h"

namespace quv {
namespace {

/// The directions of an isoplane, in degrees.
std::pair<double, double> isoplane_axes(std::string_view isoplane) {
    if (isoplane == "left") return {90, 150};
    if (isoplane == "right") return {90, 30};
    return {30, 150};
}

P onto_axis(P point, P base, double degrees) {
    const P along = at_angle(degrees * pi / 180);
    return base + along * dot(point - base, along);
}

}  // namespace

std::optional<P> App::pointer_in_drawing() const {
    if (!pointer) return {};
    return drawing().view.screen_to_world(*pointer);
}

P App::on_drafting_axes(P point, P base) const {
    if (!aids.ortho) return point;
    if (aids.isometric) {
        const auto [first, second] =
            isoplane_axes(drawing().doc.settings.text("isoplane").value_or("top"));
        const P a = onto_axis(point, base, first);
        const P b = onto_axis(point, base, second);
        return distance(point, b) < distance(point, a) ? b : a;
    }
    const P way = point - base;
    // From base (0, 0), the point (5, 3) becomes (5, 0). If both distances are equal, the
    // horizontal axis wins.
    return std::abs(way.x) >= std::abs(way.y) ? P{point.x, base.y} : P{base.x, point.y};
}

}  // namespace quv
