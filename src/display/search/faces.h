#pragma once

#include "display/hatch/hatch.h"
#include "display/search/line_net.h"

namespace quv::hatch {

/// What lines divide the plane into. Lines that end nowhere bound nothing.
struct Faces {
    std::vector<Loop> areas;     // counter-clockwise
    std::vector<Loop> outlines;  // around all that hangs together; clockwise
};
Faces faces_of(LineNet net);

}  // namespace quv::hatch
