#pragma once

#include <optional>

#include "model/entity.h"

namespace quv::commands {

/// Returns a line, polyline or spline in the opposite direction. Returns nothing for other objects.
std::optional<Geom> reversed_geom(const Geom& geom);

}  // namespace quv::commands
