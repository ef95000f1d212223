#pragma once

namespace quv {

/// The dialog that starts the command BOUNDARY.
struct BoundaryCreation {
    bool island_detection = true;
};

}  // namespace quv
