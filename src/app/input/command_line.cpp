#include "app/input/command_line.h"

#include <algorithm>
#include <tuple>

#include "app/app.h"
#include "base/text.h"
#include "commands/table.h"

namespace quv {
namespace {

constexpr std::size_t most_suggestions = 6, most_recent = 12, longest_history = 100;

bool has_alias_beginning(std::string_view name, std::string_view start) {
    return std::ranges::any_of(commands::aliases(), [&](const commands::Alias& alias) {
        return alias.name == name && alias.alias.starts_with(start);
    });
}

/// Commands whose name or alias the text begins or whose name holds it; the one
/// that Enter would start comes first, then the shorter names.
std::vector<std::string_view> commands_like(const std::string& text) {
    const auto meant = commands::resolve_name(text);
    const auto begins = [&](std::string_view name) {
        return name.starts_with(text) || name == meant;
    };
    std::vector<std::string_view> found;
    for (const commands::Row& row : commands::rows()) {
        if (row.name.find(text) != std::string_view::npos || has_alias_beginning(row.name, text)) {
            found.push_back(row.name);
        }
    }
    if (std::ranges::any_of(found, begins)) std::erase_if(found, std::not_fn(begins));
    std::ranges::stable_sort(found, {}, [&](std::string_view name) {
        return std::tuple(name != meant, !name.starts_with(text), name.size());
    });
    if (found.size() > most_suggestions) found.resize(most_suggestions);
    return found;
}

}  // namespace

void CommandLineState::suggest() {
    const std::string_view typed = trim(input);
    if (typed == query) return;
    forget_suggestions();
    if (typed.empty()) return;
    query = typed;
    suggestions = commands_like(ascii_upper(typed));
}

void CommandLineState::forget_suggestions() {
    query.clear();
    suggestions.clear();
    highlighted.reset();
}

void CommandLineState::clear() {
    input.clear();
    forget_suggestions();
}

void CommandLineState::highlight(int step) {
    if (suggestions.empty()) return;
    const std::size_t count = suggestions.size();
    if (!highlighted) {
        highlighted = step > 0 ? 0 : count - 1;
    } else {
        highlighted = (*highlighted + (step > 0 ? 1 : count - 1)) % count;
    }
}

void CommandLineState::remember(std::string_view line) {
    forget_suggestions();
    browsed_.reset();
    if (line.empty() || (!history.empty() && history.back() == line)) return;
    if (history.size() == longest_history) history.erase(history.begin());
    history.emplace_back(line);
}

void CommandLineState::browse_older() {
    if (history.empty()) return;
    if (!browsed_) typed_ = input;
    browsed_ = std::max<std::size_t>(browsed_.value_or(history.size()), 1) - 1;
    input = history[*browsed_];
    highlighted.reset();
}

void CommandLineState::browse_newer() {
    if (!browsed_) return;
    highlighted.reset();
    if (++*browsed_ < history.size()) {
        input = history[*browsed_];
    } else {
        browsed_.reset();
        input = typed_;
    }
}

std::vector<std::string_view> recent_commands(const std::vector<std::string>& log) {
    constexpr std::string_view echo = "Command: ";
    std::vector<std::string_view> recent;
    for (auto line = log.rbegin(); line != log.rend() && recent.size() < most_recent; ++line) {
        if (!line->starts_with(echo)) continue;
        const auto name = commands::resolve_name(std::string_view(*line).substr(echo.size()));
        if (name && std::ranges::find(recent, *name) == recent.end()) recent.push_back(*name);
    }
    return recent;
}

void command_line::submit(App& app) {
    CommandLineState& state = *app.command_line;
    const std::string text = std::exchange(state.input, {});
    const std::string_view typed = trim(text);
    const auto chosen = std::exchange(state.highlighted, {});
    const bool suggested =
        chosen && *chosen < state.suggestions.size() && !app.active && typed == state.query;
    if (suggested) {
        const std::string_view name = state.suggestions[*chosen];
        state.remember(name);
        return app.start(name);
    }
    state.remember(typed);
    type(app, text);
}

void command_line::answer(App& app, CommandInput input) {
    app.command_line->clear();
    app.feed(std::move(input));
}

}  // namespace quv
