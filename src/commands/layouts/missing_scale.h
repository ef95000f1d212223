#pragma once

#include <optional>
#include <string>

#include "model/document.h"

namespace quv::commands {

/// Returns a message for the user if annotative objects in a viewport lack the scale of this
/// viewport. Such objects are larger or smaller there than all other annotative objects.
std::optional<std::string> missing_scale_message(const Document& document,
                                                 const Viewport& viewport);

}  // namespace quv::commands
