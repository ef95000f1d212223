#pragma once

#include <optional>

#include "model/point.h"

namespace quv::geom {

/// Returns the transform that reverses `placement`. Returns nothing if `placement` maps everything
/// to a line or a point, since this can't be reversed.
std::optional<Affine> inverse(const Affine& placement);

}  // namespace quv::geom
