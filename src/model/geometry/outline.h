#pragma once

#include "model/geometry/path.h"

// Functions for paths that enclose an area.
namespace quv {
namespace path {

/// Whether a path neither crosses nor touches itself.
bool is_simple(const Path& path);
/// Removes the parts of a copy that are too close to the original path. `copy` runs beside `path`
/// at the distance `distance`. It is divided where it crosses itself, and each part is kept or
/// removed as a whole. Returns the remaining parts, joined to one path. Returns nothing if they
/// don't join, or if the result crosses itself.
std::optional<Path> parts_with_room(const Path& copy, const Path& path, double distance);

}  // namespace path
namespace geom {

/// Whether an open polyline encloses an area although it isn't closed, because its last vertex lies
/// on its first one. This isn't the case if its last segment only runs back along the first one.
bool comes_back(const Pline& pline);
/// Returns a closed copy of a polyline. Leaves out vertices at its end that lie on the first
/// vertex.
Pline closed(const Pline& pline);

}  // namespace geom
}  // namespace quv
