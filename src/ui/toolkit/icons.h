#pragma once

#include <string_view>

#include "app/view/view.h"

struct ImFontAtlas;

namespace quv::ui {

/// Draws the icon of a tool in the middle of a place, as large as the place allows. An icon that is
/// not `strong` is half transparent.
void paint_icon(std::string_view key, const ScreenRect& place, bool strong = true);

/// Reserves room for icons in the texture of the characters, which is about to be built. Since both
/// are in one texture, they are drawn at once. An icon is put there when it is first shown.
void reserve_icons(ImFontAtlas& atlas, float pixels_per_point);

}  // namespace quv::ui
