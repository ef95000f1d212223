#pragma once

#include <array>
#include <optional>

#include "base/props.h"
#include "model/point.h"

namespace quv {

/// The part of the drawing that a tile shows, and its scale.
struct Camera {
    P center;
    double scale = 1;  // pixels per drawing unit
};

/// The cameras of the tiles of model space, and the number of the active tile. Files store them
/// among the settings of the drawing. In the program they are kept apart, because UNDO restores
/// settings but must not change views.
struct TileCameras {
    /// The camera of each tile. A tile without a camera shows the same part of the drawing as the
    /// active tile.
    std::array<std::optional<Camera>, 4> cameras;
    std::size_t active = 0;

    /// Removes the cameras from the settings of a drawing that was read from a file, and returns
    /// them.
    static TileCameras take_from(Props& settings);
    void write_to(Props& settings) const;
};

}  // namespace quv
