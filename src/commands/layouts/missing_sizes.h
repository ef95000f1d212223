#pragma once

#include <optional>
#include <string>

#include "model/document.h"

namespace quv::commands {

/// Returns a message for the user if a viewport shows annotative objects that lack its scale. Such
/// objects have another size in the viewport than the other annotative objects.
std::optional<std::string> missing_sizes(const Document& document, const Viewport& viewport);

}  // namespace quv::commands
