#pragma once

#include <span>
#include <vector>

#include "model/point.h"

namespace quv::output {

/// Returns the outlines of the area that triangles cover together. `corners` has three points for
/// each triangle, in counter-clockwise order. Filled by the non-zero rule, the outlines cover
/// exactly the same area.
std::vector<std::vector<P>> outline_of(std::span<const P> corners);

}  // namespace quv::output
