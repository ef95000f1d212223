#pragma once

#include "platform/window.h"

namespace quv::ui {

/// The program's sign: a circle with its tangent on a dark tile.
platform::WindowOptions::Icon window_icon(int size);

}  // namespace quv::ui
