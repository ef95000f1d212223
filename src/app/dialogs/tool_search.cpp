/*
 * Finds tools in two passes. First, each tool's label, command, tooltip, shortcut, aliases and
 * other names are joined into one lower-case text, and an enabled tool stays if this text contains
 * each typed word, even inside a longer word. Then the tools that are left are ranked by comparing
 * the whole input, in upper case, with single fields.
 */
#include "app/dialogs/tool_search.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "app/input/command_table.h"
#include "base/text.h"

namespace quv {
namespace {

/// Returns other words by which users may search for a tool, such as its name in other programs or
/// what it is needed for.
std::string_view other_names(const Tool& tool) {
    using Names = std::pair<std::string_view, std::string_view>;
    // The names must be in upper case with single spaces between them, as `is_among` compares them
    // with upper-case input. They are literals, so the returned view outlives this table.
    constexpr Names known[] = {
        {"ERASE", "DELETE REMOVE"},
        {"STYLE", "TEXT HEIGHT SIZE FONT"},
        {"PROPERTIES", "COLOUR COLOR LINE WIDTH DASHED"},
        {"LAYER", "COLOUR COLOR LINE WIDTH DASHED"},
        {"LTSCALE", "DASHED DASHES"},
        {"FILLET", "CORNER"},
        {"CHAMFER", "CORNER"},
        {"MLEADER", "ARROW NOTE LABEL"},
        {"MTEXT", "NOTE PARAGRAPH"},
        {"TEXT", "LABEL"},
        {"DSETTINGS", "ORTHO"},
        {"ZOOM_E", "SHOW ALL FIT WINDOW"},
    };
    const auto found = std::ranges::find(known, tool.command, &Names::first);
    return found == std::end(known) ? std::string_view() : found->second;
}

bool is_among(std::string_view word, std::string_view words) {
    const std::vector<std::string_view> all = split(words, ' ');
    return std::ranges::find(all, word) != all.end();
}

std::string text_of(const Tool& tool) {
    std::string text = message("{} {} {} {} {}", tool.label, tool.command, tool.tooltip,
                               tool.shortcut, other_names(tool));
    for (const commands::Alias& alias : commands::aliases()) {
        if (alias.name == tool.command) text += message(" {}", alias.alias);
    }
    return ascii_lower(text);
}

}  // namespace

std::vector<const Tool*> tools::search(std::string_view words) {
    const std::string typed = ascii_upper(trim(words));
    const std::string lower = ascii_lower(typed);
    const std::vector<std::string_view> wanted = split(lower, ' ');
    std::vector<const Tool*> found;
    for (const Tool& tool : all()) {
        const std::string text = text_of(tool);
        const auto is_there = [&](std::string_view word) {
            // "dimensions" also finds "dimension".
            if (word.size() > 3 && word.ends_with('s')) word.remove_suffix(1);
            return text.find(word) != std::string::npos;
        };
        if (tool.enabled && std::ranges::all_of(wanted, is_there)) found.push_back(&tool);
    }
    // Without words, no enabled tool was filtered out, and the tools keep the order of `all()`.
    if (typed.empty()) return found;
    // False sorts before true, so both tests are negated. "delete" puts ERASE first, through its
    // other names.
    std::ranges::stable_sort(found, {}, [&](const Tool* tool) {
        const bool is_it = tool->command == typed || ascii_upper(tool->shortcut) == typed ||
                           is_among(typed, other_names(*tool));
        return std::tuple(!is_it, !ascii_upper(tool->label).starts_with(typed), tool->label);
    });
    return found;
}

}  // namespace quv
