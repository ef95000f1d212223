#pragma once

#include "model/geometry/path.h"

// Paths as outlines of something that is cut out or built.
namespace quv {
namespace path {

/// Whether a closed path neither crosses nor touches itself.
bool is_simple(const Path& path);
/// Whether a path passes through itself; touching doesn't count.
bool crosses_itself(const Path& path);
/// Whether a path is anywhere nearer to another one than this.
bool is_nearer(const Path& path, const Path& other, double distance);

}  // namespace path
namespace geom {

/// Whether an open polyline is an outline all the same: its last vertex lies on its first,
/// and not only because the last side runs back along the first one.
bool comes_back(const Pline& pline);
/// The same polyline closed, without a last vertex that lies on the first.
Pline closed(const Pline& pline);

}  // namespace geom
}  // namespace quv
