#pragma once

#include <string>
#include <vector>

#include "model/document.h"

namespace quv::manage {

/// Returns a sentence for each layer and each style of a drawing that a standard lacks, or has with
/// other properties.
std::vector<std::string> deviations(const Document& drawing, const Document& standard);

}  // namespace quv::manage
