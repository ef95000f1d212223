#pragma once

#include <optional>
#include <string_view>

#include "model/appearance.h"
#include "ui/toolkit/theme.h"

namespace quv::ui {

struct ColorLook {
    bool varies = false;  // the objects have several colours: shows "*VARIES*" and marks none
    /// Offers "no colour" under this name, such as "None", in place of ByLayer and ByBlock.
    std::string_view no_color = {};
    std::string_view title = {};  // heading of the list
    bool enabled = true;
    float width = 0;
};
/// Lays out a drop-down list of colours. It offers common colours by name, all colours by index,
/// and fields to mix a colour. Returns whether the user has picked a colour in this frame, even if
/// it is the same as before.
bool color_choice(std::string_view label, std::optional<Color>& color, const ColorLook& look = {});

/// Returns the opaque colour with which the interface shows a colour of the drawing. Colour 7,
/// which is black or white depending on the background, is white.
Rgba screen_color(Color color);

}  // namespace quv::ui
