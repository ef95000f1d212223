#pragma once

#include <span>
#include <vector>

#include "model/point.h"

namespace quv::output {

/// The loops around triangles that are all turned counter-clockwise. What a loop goes around
/// more often one way than the other is inside, so nothing of a fill is lost or added.
std::vector<std::vector<P>> outline_of(std::span<const P> corners);

}  // namespace quv::output
