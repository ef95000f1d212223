#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "model/point.h"

namespace quv::geom {

/// Returns the part of a line that lies inside a box; nothing if the line misses the box.
std::optional<std::pair<P, P>> clip_line(P a, P b, const BBox& box);
/// Returns the part of a convex outline that lies inside a box. The corners keep their order.
std::vector<P> clip_outline(std::span<const P> corners, const BBox& box);

}  // namespace quv::geom
