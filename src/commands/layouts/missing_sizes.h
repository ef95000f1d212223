#pragma once

#include <optional>
#include <string>

#include "model/document.h"

namespace quv::commands {

/// Says why some annotative objects that a viewport shows have another height there than others:
/// they have no size for its scale.
std::optional<std::string> missing_sizes(const Document& document, const Viewport& viewport);

}  // namespace quv::commands
