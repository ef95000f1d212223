#pragma once

#include <string_view>

#include "app/view/view.h"

struct ImFontAtlas;

namespace quv::ui {

/// Paints the icon of a tool in the middle of a place, at a size that suits the place.
void paint_icon(std::string_view key, const ScreenRect& place, bool enabled = true);

/// Icons stand in the texture of the characters, so that both are drawn at once: they
/// take their room before it is built, and are put there afterwards.
void reserve_icons(ImFontAtlas& atlas);
void put_icons(ImFontAtlas& atlas);

}  // namespace quv::ui
