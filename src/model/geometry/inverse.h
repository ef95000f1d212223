#pragma once

#include <optional>

#include "model/point.h"

namespace quv::geom {

/// The way back from where a placement leads; nothing when all of it has become a line or a
/// point there.
std::optional<Affine> inverse(const Affine& placement);

}  // namespace quv::geom
