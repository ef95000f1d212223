#pragma once

#include <vector>

#include "commands/modify/collinear.h"

namespace quv::commands {

/// Returns for each piece whether it leads to a free end, as a slit that begins at an outline does.
/// All other pieces lie on closed paths or between them.
std::vector<bool> find_slits(const std::vector<JoinPiece>& pieces);

}  // namespace quv::commands
