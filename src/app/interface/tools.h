#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace quv {

/// A command as the interface offers it. The ribbon, menus and suggestions all read the same table,
/// so the command has the same name and icon everywhere.
struct Tool {
    std::string_view command;  // name that `App::start` takes, such as "CIRCLE|2P"
    std::string_view icon, label;
    std::string_view tooltip;
    /// Whether the tool starts its command. If not, its tooltip says why.
    bool enabled = true;
    std::string_view shortcut = {};  // key such as "Ctrl+S", or else a short command such as "L"

    /// Returns the text of the tooltip: "Line  L", and below it what the tool does.
    std::string explained() const;
};

namespace tools {

/// Returns all tools. Every command has one, even if no panel of the ribbon shows it.
const std::vector<Tool>& all();
/// Returns the tool of a command; null if it has none.
const Tool* find(std::string_view command);
/// Returns the tool of a command with the tooltip that it has in this panel of the ribbon.
const Tool* find(std::string_view command, std::string_view panel);
/// Returns the name of a command's icon; empty if the command has no tool.
std::string_view icon_of(std::string_view command);
/// Returns the similar tools that share one button of the ribbon, such as the three ways to draw a
/// circle. `command` is the first of them. Returns an empty list if the command has a button for
/// itself.
const std::vector<Tool>& variants(std::string_view command);

}  // namespace tools
}  // namespace quv
