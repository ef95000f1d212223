#pragma once

#include "display/hatch/hatch.h"
#include "display/search/line_net.h"

namespace quv::hatch {

/// What lines divide the plane into: areas, counter-clockwise, and one outline around all that
/// hangs together, clockwise. Lines that end nowhere bound nothing.
std::vector<Loop> faces_of(LineNet net);

}  // namespace quv::hatch
