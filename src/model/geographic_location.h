#pragma once

#include <optional>

#include "model/edit.h"

namespace quv {

/// Where on Earth one place of the drawing lies. The drawing keeps it among its settings.
struct GeographicLocation {
    double latitude = 0, longitude = 0;  // degrees
    P place;

    static std::optional<GeographicLocation> of_drawing(const Props& settings);
    void save_to_drawing(EditContext& edit) const;
};

}  // namespace quv
