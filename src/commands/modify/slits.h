#pragma once

#include <vector>

#include "commands/modify/collinear.h"

namespace quv::commands {

/// Returns for each piece whether it belongs to a slit, which is a chain of pieces with a free end.
/// All other pieces lie on closed paths, or connect such paths.
std::vector<bool> find_slits(const std::vector<JoinPiece>& pieces);

}  // namespace quv::commands
