#pragma once

#include <span>
#include <vector>

#include "display/hatch/hatch.h"

namespace quv::hatch {

/// Returns triangles that fill all loops together, by the even-odd rule: a loop within another one
/// is a hole.
std::vector<Triangle> triangulate(std::span<const Loop* const> loops);

}  // namespace quv::hatch
