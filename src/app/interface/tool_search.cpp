/*
 * Searches the tools by typed words. It gathers the tools of the table and the startable commands
 * that have none, keeps those whose text contains every typed word, and sorts the best matches to
 * the front. Empty input returns the whole list unsorted.
 */
#include "app/interface/tool_search.h"

#include <algorithm>
#include <tuple>

#include "app/input/app_commands.h"
#include "base/text.h"
#include "commands/table.h"

namespace quv {
namespace {

std::vector<Tool> everything() {
    std::vector<Tool> all = tools::all();
    for (const commands::Row& row : commands::rows()) {
        // A command that has a tool is in the list already and would otherwise appear twice.
        if (!tools::find(row.name) && can_start(row.name))
            all.push_back({row.name, "list", row.name, "", row.help});
    }
    return all;
}

std::string text_of(const Tool& tool) {
    std::string text =
        message("{} {} {} {}", tool.label, tool.command, tool.tooltip, tool.shortcut);
    for (const commands::Alias& alias : commands::aliases()) {
        if (alias.name == tool.command) text += message(" {}", alias.alias);
    }
    return ascii_lower(text);
}

}  // namespace

std::vector<Tool> tools::search(std::string_view words) {
    const std::string typed = ascii_upper(trim(words));
    std::vector<Tool> found = everything();
    if (typed.empty()) return found;
    const std::string lower = ascii_lower(typed);
    std::erase_if(found, [&](const Tool& tool) {
        const std::string text = text_of(tool);
        return !std::ranges::all_of(split(lower, ' '), [&](std::string_view word) {
            return text.find(word) != std::string::npos;
        });
    });
    // `false` sorts before `true`: an exact command or shortcut comes first, then labels that
    // begin with the input, then the rest, each group by label.
    std::ranges::stable_sort(found, {}, [&](const Tool& tool) {
        const bool is_it = tool.command == typed || ascii_upper(tool.shortcut) == typed;
        return std::tuple(!is_it, !ascii_upper(tool.label).starts_with(typed), tool.label);
    });
    return found;
}

}  // namespace quv
