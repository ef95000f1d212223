#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

#include "display/scene/scene.h"
#include "model/entity.h"

// Object snap moves the pointer to a point of an object nearby, such as the end of a line.
namespace quv {

/// The kinds of points to which the pointer can snap. The value of a kind is the number of its bit
/// in `SnapModes`.
enum class SnapKind : std::uint8_t {
    Endpoint,
    Midpoint,
    Center,
    Intersection,
    Quadrant,
    Node,
    Insertion,
    Perpendicular,
    Tangent,
    Nearest,
    Grid,
    GeometricCenter,
    Extension,
    Parallel,
    ApparentIntersection,
    None = 255
};

using SnapModes = std::uint16_t;
constexpr SnapModes mode_bit(SnapKind kind) {
    return static_cast<SnapModes>(1u << static_cast<unsigned>(kind));
}

struct SnapMode {
    std::string_view key;
    SnapKind kind;
    std::string_view label;
    SnapModes bit() const { return mode_bit(kind); }
};
extern const std::array<SnapMode, 14> object_snap_modes;
/// Returns the name of an object snap mode, such as "Endpoint". Returns an empty text for `Grid`
/// and `None`, which are no object snap modes.
std::string_view snap_label(SnapKind kind);

/// Receives an object that an `ObjectsAround` has found.
using VisitObject = std::function<void(const Entity&)>;
/// A function that finds the objects in a rectangle for object snap. Calls `visit` for each of
/// them. `sought` says which objects are wanted, such as only those that draw something in the
/// rectangle. If a block reference is found, also visits the objects that the reference shows in
/// the rectangle. If there are very many objects, only visits those around `center`.
using ObjectsAround =
    std::function<void(P center, const BBox& rectangle, Sought sought, const VisitObject& visit)>;

struct Snap {
    P at;
    SnapKind kind = SnapKind::None;
    /// The start of the dashed line that the canvas draws to the snap point. Only points of the
    /// kinds Extension, Parallel and Perpendicular can have such a line.
    std::optional<P> from;
};

/// Where object snap searches, and for which points.
struct SnapQuestion {
    P pointer;
    double aperture = 0;  // distance within which the pointer snaps, in drawing units
    SnapModes modes = 0;
    /// Whether the user has chosen `modes` for this point only. Then an object under the pointer
    /// also offers points that lie outside the aperture.
    bool chosen = false;
    std::optional<P> base;  // last point, from which perpendiculars, tangents and parallels start
    BBox visible;           // visible part of the drawing; only lines in it have extensions
};

std::optional<Snap> object_snap(const SnapQuestion& question, const ObjectsAround& objects);

}  // namespace quv
