#pragma once

#include <optional>
#include <string_view>

#include "model/appearance.h"
#include "ui/toolkit/theme.h"

namespace quv::ui {

struct ColorLook {
    bool varies = false;             // "*VARIES*"; no colour is marked in the list
    std::string_view no_color = {};  // offered in place of ByLayer and ByBlock: "None"
    std::string_view title = {};     // above the list
    bool enabled = true;
    float width = 0;
};
/// A list of colours: some by name, all by index, and one that is mixed. Whether one was
/// picked in this frame, be it the same as before.
bool color_choice(std::string_view label, std::optional<Color>& color, const ColorLook& look = {});

/// Opaque; black and white lines show white.
Rgba screen_color(Color color);

}  // namespace quv::ui
