#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "ui/toolkit/menus.h"

namespace quv::ui {

struct ToolLook {
    enum Shape : std::uint8_t {
        Large,  // a large icon above the label
        Line,   // a small icon beside the label
        Icon,   // an icon without a label
    } shape = Line;
    std::string_view icon = {};
    /// The name of a group of tools, such as "Circle". The button gets an arrow, which opens a menu
    /// of the group.
    std::string_view more = {};
    bool only_opens = false;      // the whole button opens the menu, and starts no tool
    std::optional<bool> on = {};  // for a tool that can be turned on and off: its state
    float width = 0;              // 0: as wide as the label needs
    float height = 0;             // 0: the usual height of a button of this `shape`

    static constexpr float large_height = 74, line_height = 24;
};

/// A button that starts a tool, with the icon of the tool. An arrow in the button may open a menu.
/// The caller lays out the rows of this menu: `if (tool_button) …`.
class ToolButton {
  public:
    explicit ToolButton(std::string_view label, const ToolLook& look);
    bool pressed() const { return parts_.pressed; }
    /// Whether the pointer is over the button, but not over its arrow.
    bool hovered() const { return parts_.hovered; }
    explicit operator bool() const { return menu_ && *menu_; }

    /// Returns the width that the button will have.
    static float width(std::string_view label, const ToolLook& look);

  private:
    struct Parts {
        bool pressed = false, hovered = false, opens = false;
    };
    static Parts lay_out(std::string_view label, const ToolLook& look);
    Parts parts_;
    std::optional<Menu> menu_;
};

}  // namespace quv::ui
