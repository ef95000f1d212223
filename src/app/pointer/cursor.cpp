#include "app/pointer/cursor.h"

#include <cmath>

#include "base/numbers.h"
#include "base/text.h"

namespace quv {
namespace {

/// `snap_aperture` is the distance in pixels within which the pointer snaps to a point.
/// `tracking_aperture` is the distance in pixels within which the cursor snaps to a tracking ray.
constexpr double snap_aperture = 10, tracking_aperture = 8;

P onto_axis(P point, P base, double degrees) {
    const P along = canvas::at_degrees(degrees);
    return base + along * dot(point - base, along);
}

P on_grid(P point, double step) {
    step = std::max(step, 1e-9);
    return {std::round(point.x / step) * step, std::round(point.y / step) * step};
}

/// Moves a point onto the nearer isometric axis through `base`. Rounds its distance from `base` to
/// the grid step, as these axes don't run through the points of the grid.
P on_axis_grid(P point, P base, const DraftingAxes& axes, double step) {
    step = std::max(step, 1e-9);
    const P held = canvas::constrain_ortho_iso(point, base, axes);
    return canvas::at_length(base, held, std::round(distance(base, held) / step) * step);
}

std::vector<TrackRay> rays_of(const CursorQuestion& q) {
    std::vector<TrackRay> rays;
    const bool from_base = q.base && q.polar_increment && q.rays_from_base;
    if (from_base) canvas::add_rays(rays, TrackRay::Of::Base, *q.base, *q.polar_increment);
    for (const P point : q.tracked) {
        if (from_base && distance(point, *q.base) < 1e-9) continue;
        canvas::add_rays(rays, TrackRay::Of::Object, point, q.polar_increment.value_or(90));
    }
    return rays;
}

/// Returns the point of the cursor while a number is locked: the user has typed it and pressed Tab.
/// The number is the distance from the base point. For the corner of a rectangle, it is the width,
/// and for a first point, the x coordinate.
P at_locked_length(P point, const CursorQuestion& q) {
    if (!q.base) return {*q.locked_length, point.y};
    if (q.turned)
        return canvas::with_side_length(*q.base, point, *q.turned, &P::x, *q.locked_length);
    return canvas::at_length(*q.base, length_direction(point, q), *q.locked_length);
}

}  // namespace

DraftingAxes DraftingAxes::of_isoplane(std::string_view name) {
    if (name == "left") return {Isometric, 90, 150};
    if (name == "right") return {Isometric, 90, 30};
    return {Isometric, 30, 150};
}

P canvas::constrain_ortho_iso(P point, P base, const DraftingAxes& axes) {
    switch (axes.kind) {
        case DraftingAxes::Free:
            return point;
        case DraftingAxes::Square: {
            const P way = point - base;
            return std::abs(way.x) >= std::abs(way.y) ? P{point.x, base.y} : P{base.x, point.y};
        }
        case DraftingAxes::Isometric:
            break;
    }
    const P a = onto_axis(point, base, axes.first), b = onto_axis(point, base, axes.second);
    return distance(point, b) < distance(point, a) ? b : a;
}

P canvas::at_length(P base, P towards, double length) {
    const P way = towards - base;
    const double whole = distance(base, towards);
    if (whole < 1e-9) return base + P{length, 0};
    return base + P{way.x / whole, way.y / whole} * length;
}

P canvas::rectangle_size(P base, P corner, double turned) {
    return Affine::rotate({}, -turned).turn(corner - base);
}

P canvas::with_side_length(P base, P towards, double turned, double P::*side, double length) {
    P way = rectangle_size(base, towards, turned);
    way.*side = std::copysign(1, way.*side) * length;
    return base + Affine::rotate({}, turned).turn(way);
}

CursorPoint find_cursor_point(const CursorQuestion& q, const ObjectsAround& objects) {
    const SnapQuestion near{.pointer = q.pointer,
                            .aperture = snap_aperture * q.pixel,
                            .modes = q.snap_modes,
                            .chosen = q.snap_chosen,
                            .base = q.base,
                            .visible = q.visible};
    if (const auto snap = object_snap(near, objects)) {
        if (q.locked_length) return {.at = at_locked_length(snap->at, q)};
        return {.at = snap->at, .snap = snap->kind, .from = snap->from};
    }
    // If the chosen snap mode finds no point, a click is refused. But the pointer still gives the
    // direction of a typed length.
    CursorPoint point{.at = q.pointer, .missing = q.snap_chosen};
    const bool ortho = q.axes.kind != DraftingAxes::Free;
    if (q.grid_step) {
        point.at = q.base && q.axes.kind == DraftingAxes::Isometric
                       ? on_axis_grid(q.pointer, *q.base, q.axes, *q.grid_step)
                       : on_grid(q.pointer, *q.grid_step);
        point.snap = SnapKind::Grid;
    } else if (!ortho) {
        if (auto tracked = track(rays_of(q), q.pointer, tracking_aperture * q.pixel)) {
            point.at = tracked->at;
            point.rays = std::move(tracked->rays);
        }
    }
    if (ortho && q.base) point.at = canvas::constrain_ortho_iso(point.at, *q.base, q.axes);
    if (q.locked_length) point.at = at_locked_length(point.at, q);
    return point;
}

P length_direction(P point, const CursorQuestion& question) {
    if (!question.base || question.snap_chosen) return point;
    return canvas::constrain_ortho_iso(point, *question.base, question.axes);
}

std::string tracking_text(const CursorPoint& point, const UnitFormat& format) {
    std::string text;
    for (const TrackRay& ray : point.rays) {
        const std::string way =
            units::format_length(format, distance(ray.from, point.at), format.precision);
        const std::string angle = format_shortest(ray.degrees);
        text += text.empty() ? message("{}: ", ray.label()) : std::string(", ");
        text += message("{} < {}°", way, angle);
    }
    return text;
}

}  // namespace quv
