#pragma once

#include <optional>
#include <string_view>

#include "app/interface/tools.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/tool_button.h"

// What the parts of the ribbon share.
namespace quv::ui {

/// A button for a tool and its variants. The one that was chosen last stays on it.
void tool(Frame& frame, const Tool& shown, ToolLook::Shape shape, float width = 0);
/// One for what is no tool. What it turns on and off may be `on`.
bool large_button(std::string_view icon, std::string_view label, std::string_view explained,
                  std::optional<bool> on = {});
bool line_button(std::string_view icon, std::string_view label, std::string_view explained,
                 std::optional<bool> on = {});

}  // namespace quv::ui
