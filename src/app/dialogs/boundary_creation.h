#pragma once

namespace quv {

/// The dialog before BOUNDARY.
struct BoundaryCreation {
    bool island_detection = true;
};

}  // namespace quv
