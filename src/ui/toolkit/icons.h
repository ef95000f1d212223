#pragma once

#include <string_view>

#include "app/view/view.h"

struct ImFontAtlas;

namespace quv::ui {

/// Draws the icon of a tool in the middle of a rectangle, as large as fits. An icon that is not
/// `strong` is half transparent.
void paint_icon(std::string_view key, const ScreenRect& place, bool strong = true);

/// Reserves a part of the character texture for icons, before the texture is built. Dear ImGui
/// draws icons and characters together because they share one texture. Each icon is drawn into the
/// texture when it is first shown.
void reserve_icons(ImFontAtlas& atlas, float pixels_per_point);

}  // namespace quv::ui
