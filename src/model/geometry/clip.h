#pragma once

#include <optional>
#include <span>
#include <utility>
#include <vector>

#include "model/point.h"

namespace quv::geom {

/// The part of a line inside a box.
std::optional<std::pair<P, P>> clip_line(P a, P b, const BBox& box);
/// The part of a convex outline inside a box; its corners keep their order.
std::vector<P> clip_outline(std::span<const P> corners, const BBox& box);

}  // namespace quv::geom
