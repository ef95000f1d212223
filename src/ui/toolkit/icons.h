#pragma once

#include <string_view>

#include "app/view/view.h"

namespace quv::ui {

/// Paints the picture of a tool in the middle of a place; whether there is one.
bool paint_icon(std::string_view key, const ScreenRect& place, bool enabled);

}  // namespace quv::ui
