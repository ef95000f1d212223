#pragma once

#include <optional>
#include <string>
#include <vector>

#include "app/pointer/object_snap.h"
#include "app/pointer/tracking.h"
#include "model/units.h"

// Finds the point that a command gets when the user clicks. Object snap, grid, tracking, ortho and
// a locked length all correct the place of the pointer. The result depends only on the arguments,
// so tests need no window.
namespace quv {

/// The directions to which ortho limits the pointer.
struct DraftingAxes {
    enum Kind : std::uint8_t { Free, Square, Isometric } kind = Free;
    double first = 30, second = 150;  // directions of the isometric axes, in degrees

    static DraftingAxes of_isoplane(std::string_view name);
    friend bool operator==(const DraftingAxes&, const DraftingAxes&) = default;
};

namespace canvas {
/// Returns the point moved onto the nearer one of the two axes through `base`.
P constrain_ortho_iso(P point, P base, const DraftingAxes& axes);
/// Returns the point that lies `length` away from `base` in the direction of `towards`. If both are
/// the same point, the direction is to the right. The result has no rounding error if the direction
/// is along an axis.
P at_length(P base, P towards, double length);
/// Returns the width and height of a rectangle from `base` to the opposite corner. Both can be
/// negative. `turned` is the angle of the rectangle in radians.
P rectangle_size(P base, P corner, double turned);
/// Returns the corner `towards` of a rectangle, moved so that one side has the given length. `side`
/// is `&P::x` for the width and `&P::y` for the height.
P with_side_length(P base, P towards, double turned, double P::*side, double length);
}  // namespace canvas

/// Everything that determines the point of the cursor, except for the objects of the drawing.
struct CursorQuestion {
    P pointer;
    double pixel = 1;  // size of a pixel in drawing units
    BBox visible;
    bool beyond_frame = false;  // whether the pointer is outside the frame of the edited viewport
    std::optional<P> base;      // point from which the prompt measures

    SnapModes snap_modes = 0;  // active object snap modes
    bool snap_chosen = false;  // whether the user has chosen `snap_modes` for this point only
    std::optional<double> grid_step;  // distance of the grid points; nothing if grid snap is off
    DraftingAxes axes;
    /// The angle between two tracking rays in degrees; nothing if polar tracking is off.
    std::optional<double> polar_increment;
    /// Whether tracking rays start at the base point, and not only at the points in `tracked`.
    bool rays_from_base = true;
    /// Points of objects at which tracking rays start.
    std::vector<P> tracked;
    std::optional<double> locked_length;
    std::optional<double> turned;  // angle of the rectangle whose corner is asked for, in radians

    friend bool operator==(const CursorQuestion&, const CursorQuestion&) = default;
};

/// The point that a click would give, and how it was found.
struct CursorPoint {
    P at;
    SnapKind snap = SnapKind::None;
    std::optional<P> from;       // start of the dashed line that the canvas draws to `at`
    bool missing = false;        // whether the chosen snap mode finds no point near the pointer
    std::vector<TrackRay> rays;  // tracking rays on which `at` lies: none, one or two

    bool snapped_to_object() const { return snap != SnapKind::None && snap != SnapKind::Grid; }
};

CursorPoint find_cursor_point(const CursorQuestion& question, const ObjectsAround& objects);

/// Returns a point in the direction in which a typed or locked length is measured from the base
/// point. This is `point` itself or, with ortho, `point` moved onto the nearer axis. If the user
/// has chosen a snap mode for this point only, ortho is ignored.
P length_direction(P point, const CursorQuestion& question);

/// Returns the text beside the cursor while the cursor is on a tracking ray: "Track: 12.50 < 90°".
/// Returns an empty text if there is no ray.
std::string tracking_text(const CursorPoint& point, const UnitFormat& format);

}  // namespace quv
