#pragma once

#include <span>
#include <vector>

#include "display/hatch/hatch.h"

namespace quv::hatch {

/// Fills all loops together by the even-odd rule.
std::vector<Triangle> triangulate(std::span<const Loop* const> loops);

}  // namespace quv::hatch
