#pragma once

#include <optional>
#include <vector>

#include "display/hatch/hatch.h"

namespace quv::hatch {

/// Joins loops that overlap, or are at most `tolerance` apart, into one loop around them. All other
/// loops stay as they are. Returns nothing if this takes too long.
std::optional<std::vector<Loop>> united(std::vector<Loop> loops, double tolerance);

}  // namespace quv::hatch
