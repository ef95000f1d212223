#pragma once

#include <string>
#include <string_view>

#include "model/edit.h"

namespace quv::isoplane {

/// Whether UNDO can take back a change of the plane.
enum class Undo : std::uint8_t { Step, Nothing };

/// Sets the plane for isometric drafting: "left", "top" or "right". Returns the message for the
/// user, such as "<Isoplane Top>".
std::string choose(EditContext& edit, std::string_view plane, Undo undo);

}  // namespace quv::isoplane
