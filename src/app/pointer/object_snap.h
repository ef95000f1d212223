#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <string_view>

#include "display/scene/scene.h"
#include "model/entity.h"

// Object snap: the one point of the objects near the pointer to which it jumps.
namespace quv {

/// What the pointer has jumped to. The numbers are the bits of the mode masks.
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
/// "Endpoint" …; empty for what is no object snap.
std::string_view snap_label(SnapKind kind);

/// The objects among which snapping looks, as a question: calls `visit` for those
/// that are sought in the rectangle, the contents of blocks in their places. Of very
/// many it gives only those around `center`.
using VisitObject = std::function<void(const Entity&)>;
using ObjectsAround =
    std::function<void(P center, const BBox& rectangle, Sought sought, const VisitObject& visit)>;

struct Snap {
    P at;
    SnapKind kind = SnapKind::None;
    /// Where the line begins on which an extension or a parallel lies.
    std::optional<P> from;
};

struct SnapQuestion {
    P pointer;
    double aperture = 0;  // how far the pointer jumps, in drawing units
    SnapModes modes = 0;
    /// The mode was chosen for this point: what runs under the pointer also offers its
    /// points that lie farther away.
    bool chosen = false;
    std::optional<P> base;  // for perpendiculars, tangents and parallels
    BBox visible;           // lines are extended as far as one can see
};

std::optional<Snap> object_snap(const SnapQuestion& question, const ObjectsAround& objects);

}  // namespace quv
