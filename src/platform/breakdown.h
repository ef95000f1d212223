#pragma once

#include <functional>

namespace quv::platform {

/// The last thing that the program does when it can't go on: its display is gone,
/// for example with a desktop that has crashed, or nobody has caught an exception.
/// From now on a file that reaches the system's size limit is no such case, but an
/// error like others.
void when_program_breaks_down(std::function<void()> last);

}  // namespace quv::platform
