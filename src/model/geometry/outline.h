#pragma once

#include "model/geometry/path.h"

// Paths as outlines of something that is cut out or built.
namespace quv {
namespace path {

/// Whether a closed path neither crosses nor touches itself.
bool is_simple(const Path& path);
/// The parts of a copy beside a path that keep their distance, as one course. What lies between
/// places where the copy meets itself, or another part of the path, stays or goes as a whole.
/// Nothing when what is left does not hang together, or passes through itself.
std::optional<Path> parts_with_room(const Path& copy, const Path& path, double distance);

}  // namespace path
namespace geom {

/// Whether an open polyline is an outline all the same: its last vertex lies on its first,
/// and not only because the last side runs back along the first one.
bool comes_back(const Pline& pline);
/// The same polyline closed, without a last vertex that lies on the first.
Pline closed(const Pline& pline);

}  // namespace geom
}  // namespace quv
