#pragma once

#include <string>
#include <vector>

#include "model/document.h"

namespace quv::manage {

/// Compares the layers and styles of a drawing with those of a standard. Returns a sentence for
/// each layer or style that is missing in the standard, or has other properties there.
std::vector<std::string> deviations(const Document& drawing, const Document& standard);

}  // namespace quv::manage
