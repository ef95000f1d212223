#pragma once

#include "platform/window.h"

namespace quv::ui {

/// Returns the icon of the program: a circle with a tangent on a dark tile.
platform::WindowOptions::Icon window_icon(int size);

}  // namespace quv::ui
