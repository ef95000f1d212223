#pragma once

#include <optional>
#include <string_view>

#include "app/interface/tools.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/tool_button.h"

// Buttons for the panels of the ribbon.
namespace quv::ui {

/// Shows the button of a tool. If the tool has variants, the button starts the variant that was
/// chosen last, and its arrow opens a menu with all variants.
void tool(Frame& frame, const Tool& shown, ToolLook::Shape shape, float width = 0);
/// Shows a button that isn't for a tool, and returns whether the user has pressed it. If the button
/// turns something on and off, `on` is the present state.
bool large_button(std::string_view icon, std::string_view label, std::string_view explained,
                  std::optional<bool> on = {});
bool line_button(std::string_view icon, std::string_view label, std::string_view explained,
                 std::optional<bool> on = {});

}  // namespace quv::ui
