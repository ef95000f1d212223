#pragma once

#include <string_view>

#include "app/view/view.h"

struct ImFontAtlas;

namespace quv::ui {

/// Paints the icon of a tool in the middle of a place, at a size that suits the place.
void paint_icon(std::string_view key, const ScreenRect& place, bool strong = true);

/// Icons stand in the texture of the characters, so that both are drawn at once. This
/// takes their room in one that is about to be built; each is drawn there when it is
/// first shown.
void reserve_icons(ImFontAtlas& atlas, float pixels_per_point);

}  // namespace quv::ui
