#pragma once

#include <string>
#include <string_view>

#include "model/edit.h"

namespace quv::isoplane {

enum class Undo : std::uint8_t { Step, Nothing };

/// Isometric drafting follows this plane from now on: "left", "top" or "right". What to say.
std::string choose(EditContext& edit, std::string_view plane, Undo undo);

}  // namespace quv::isoplane
