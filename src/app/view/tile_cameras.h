#pragma once

#include <array>
#include <optional>

#include "base/props.h"
#include "model/point.h"

namespace quv {

struct Camera {
    P center;
    double scale = 1;  // pixels per drawing unit
};

/// Where the tiles of model space look, and which one is worked in. UNDO brings
/// settings back but leaves views alone, so these stand among the settings in
/// files only.
struct TileCameras {
    std::array<std::optional<Camera>, 4> places;  // none: where the drawing's view looks
    std::size_t active = 0;

    /// Takes them out of the settings of a drawing that was read.
    static TileCameras take_from(Props& settings);
    void write_to(Props& settings) const;
};

}  // namespace quv
