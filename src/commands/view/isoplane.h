#pragma once

#include <string>
#include <string_view>

#include "model/edit.h"

namespace quv::isoplane {

/// Whether a change of the plane is a step that UNDO takes back.
enum class Undo : std::uint8_t { Step, Nothing };

/// Sets the plane of isometric drafting: "left", "top" or "right". Returns a message for the user,
/// such as "<Isoplane Top>".
std::string choose(EditContext& edit, std::string_view plane, Undo undo);

}  // namespace quv::isoplane
