#pragma once

#include <optional>
#include <string_view>

#include "model/appearance.h"
#include "ui/toolkit/theme.h"

namespace quv::ui {

struct ColorLook {
    bool varies = false;  // the objects have several colours: shows "*VARIES*" and marks none
    /// The name of the list entry for "no colour", such as "None". If this is empty, the list
    /// offers ByLayer and ByBlock instead.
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
