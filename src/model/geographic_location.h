#pragma once

#include <optional>

#include "model/edit.h"

namespace quv {

/// The position on Earth of one point of the drawing. It is stored among the drawing's settings.
struct GeographicLocation {
    double latitude = 0, longitude = 0;  // in degrees
    P place;                             // the point of the drawing at this latitude and longitude

    static std::optional<GeographicLocation> of_drawing(const Props& settings);
    void save_to_drawing(EditContext& edit) const;
};

}  // namespace quv
