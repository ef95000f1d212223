#pragma once

#include <optional>
#include <vector>

#include "display/hatch/hatch.h"

namespace quv::hatch {

/// Loops that overlap, or come so near to each other, become one with their common outline. Absent
/// when that takes too long.
std::optional<std::vector<Loop>> united(std::vector<Loop> loops, double tolerance);

}  // namespace quv::hatch
