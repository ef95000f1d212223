#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "ui/toolkit/menus.h"

namespace quv::ui {

struct ToolLook {
    enum Shape : std::uint8_t {
        Large,  // a large picture over its label
        Line,   // side by side
        Icon,   // without a label
    } shape = Line;
    std::string_view icon = {};
    std::string_view more = {};   // an arrow beside it opens a menu of more such tools: "Circle"
    bool only_opens = false;      // so does the button itself
    std::optional<bool> on = {};  // of what it turns on and off
    float width = 0;              // 0: as the label needs
    float height = 0;             // 0: the usual one of its shape

    static constexpr float large_height = 74, line_height = 24;
};

/// A button for a tool, with its picture. What its arrow opens is laid out `if (button)`.
class ToolButton {
  public:
    explicit ToolButton(std::string_view label, const ToolLook& look);
    bool pressed() const { return parts_.pressed; }
    /// The pointer is over the button, not over its arrow.
    bool hovered() const { return parts_.hovered; }
    explicit operator bool() const { return menu_ && *menu_; }

    /// How wide it will be.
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
