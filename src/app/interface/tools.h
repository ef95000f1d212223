#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace quv {

/// A command as the interface offers it. Ribbon, menus and suggestions read the same
/// table, so it looks and is called the same everywhere.
struct Tool {
    std::string_view command;  // as `App::start` knows it
    std::string_view icon, label;
    std::string_view tooltip;
    bool enabled = true;             // else it is seen in its place, and says why it starts nothing
    std::string_view shortcut = {};  // a key, or what is typed

    /// "Line  L", and below it what the tool does.
    std::string explained() const;
};

namespace tools {

/// There is one for every command, also for those that stand on no panel.
const std::vector<Tool>& all();
/// Null for a command that no tool stands for.
const Tool* find(std::string_view command);
/// As it is explained in this panel.
const Tool* find(std::string_view command, std::string_view panel);
/// Empty where no tool stands for the command.
std::string_view icon_of(std::string_view command);
/// Tools so alike that one button serves all of them; its own is the first. Most
/// buttons stand for themselves, and then there is none.
const std::vector<Tool>& variants(std::string_view command);

}  // namespace tools
}  // namespace quv
