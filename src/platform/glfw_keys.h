#pragma once

#include "platform/window.h"

namespace quv::platform {

/// Returns our name for a key of the window toolkit. This is what the user's keyboard layout prints
/// on the key, so Ctrl+Z is where "Z" stands. The keys of the number pad are digits with
/// `num_lock`, and arrows and the like without.
Key key_of(int glfw_key, int scancode, bool num_lock);

}  // namespace quv::platform
