#pragma once

#include <cstddef>

#include "model/edit.h"

namespace quv::constraints {

/// Dimensions measure points of their own. This is how many still show the size that objects
/// had before constraints have changed them in this step, which is closed.
std::size_t dimensions_with_old_size(const Document& document, const UndoRecord& step);

}  // namespace quv::constraints
