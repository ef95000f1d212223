#pragma once

#include <functional>

namespace quv::platform {

/// The last thing that the program does when its display is gone, for example with
/// a desktop that has crashed.
void when_display_is_lost(std::function<void()> last);

}  // namespace quv::platform
