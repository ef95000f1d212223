#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/pointer/object_snap.h"
#include "app/pointer/tracking.h"
#include "model/units.h"

// The way from the pointer to the point that a command gets, as one function of
// plain values.
namespace quv {

/// Directions to which ortho holds the pointer.
struct DraftingAxes {
    enum Kind : std::uint8_t { Free, Square, Isometric } kind = Free;
    double first = 30, second = 150;  // of the isoplane, in degrees

    static DraftingAxes of_isoplane(std::string_view name);
    friend bool operator==(const DraftingAxes&, const DraftingAxes&) = default;
};

namespace canvas {
/// The point moved onto the nearer axis through `base`.
P constrain_ortho_iso(P point, P base, const DraftingAxes& axes);
/// So far from the base towards a point, to the right when that is the base itself. Exact
/// along the axes, too.
P at_length(P base, P towards, double length);
/// From one corner of a rectangle to the opposite one, along its sides.
P sides(P base, P corner, double turned);
/// The corner towards which a side is so long.
P at_side(P base, P towards, double turned, double P::*side, double length);
}  // namespace canvas

/// Everything on which the cursor's point depends, but for the objects.
struct CursorQuestion {
    P pointer;
    double pixel = 1;  // in drawing units
    BBox visible;
    bool beyond_frame = false;  // of the viewport that is edited: nothing is met there
    std::optional<P> base;      // of the prompt

    SnapModes snap_modes = 0;         // that are live: the override's or the running ones
    bool snap_chosen = false;         // for this point: it is to be found, or there is none
    std::optional<double> grid_step;  // where grid snap is on
    DraftingAxes axes;
    std::optional<double> polar_increment;  // where polar tracking is on
    bool rays_from_base = true;             // or only from tracked points
    std::vector<P> tracked;
    std::optional<double> locked_length;
    std::optional<double> turned;  // where a corner is sought: how far the rectangle is

    friend bool operator==(const CursorQuestion&, const CursorQuestion&) = default;
};

struct CursorPoint {
    P at;
    SnapKind snap = SnapKind::None;
    std::optional<P> from;       // of a snapped extension, parallel or perpendicular
    bool missing = false;        // no point of the snap that was chosen lies there
    std::vector<TrackRay> rays;  // that hold the point: none, one or two

    bool snapped_to_object() const { return snap != SnapKind::None && snap != SnapKind::Grid; }
};

CursorPoint find_cursor_point(const CursorQuestion& question, const ObjectsAround& objects);

/// The point towards which a typed or fixed length runs from the base point, when the cursor is at
/// `point`. Ortho holds that direction also where the cursor has snapped to an object, unless the
/// snap was chosen for this point: "Parallel" gives a direction of its own.
P length_direction(P point, const CursorQuestion& question);

/// "Track: 12.50 < 90°": what the rays say beside the cursor; empty without rays.
std::string tracking_text(const CursorPoint& point, const UnitFormat& format);

}  // namespace quv
