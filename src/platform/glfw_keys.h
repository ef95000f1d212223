#pragma once

#include "platform/window.h"

namespace quv::platform {

/// Converts a key of the window toolkit to a `Key`. The user's keyboard layout decides: the key
/// that types "z" is `Key::Z`, wherever it is on the keyboard. The keys of the number pad are
/// digits with `num_lock`. Without it, they are the arrows, Home, End and so on.
Key key_of(int glfw_key, int scancode, bool num_lock);

}  // namespace quv::platform
