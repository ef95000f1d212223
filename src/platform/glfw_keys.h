#pragma once

#include "platform/window.h"

namespace quv::platform {

/// Our name for a key of the toolkit: what the user's keyboard layout prints on it,
/// so that Ctrl+Z is where "Z" stands. `num_lock`: the number pad gives digits.
Key key_of(int glfw_key, int scancode, bool num_lock);

}  // namespace quv::platform
