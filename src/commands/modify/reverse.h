#pragma once

#include <optional>

#include "model/entity.h"

namespace quv::commands {

/// A line, polyline or spline run the other way; nothing for other kinds.
std::optional<Geom> reversed_geom(const Geom& geom);

}  // namespace quv::commands
