#pragma once

#include "model/geometry/path.h"

// Functions for paths that enclose an area.
namespace quv {
namespace path {

/// Whether a path neither crosses nor touches itself.
bool is_simple(const Path& path);
/// Returns those parts of `copy`, a copy beside `path`, that keep their distance to `path`, joined
/// to one path. `copy` is divided where it crosses itself, and each part is either returned or
/// removed as a whole. Returns nothing if the remaining parts don't join, or if the result crosses
/// itself.
std::optional<Path> parts_with_room(const Path& copy, const Path& path, double distance);

}  // namespace path
namespace geom {

/// Whether an open polyline is an outline nevertheless, because its last vertex lies on its first
/// one. It is none if its last segment only runs back along the first one.
bool comes_back(const Pline& pline);
/// Returns a polyline as a closed one, without vertices at its end that lie on the first one.
Pline closed(const Pline& pline);

}  // namespace geom
}  // namespace quv
