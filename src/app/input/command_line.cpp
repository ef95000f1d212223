#include "app/input/command_line.h"

#include <algorithm>
#include <tuple>

#include "app/app.h"
#include "app/dialogs/tool_search.h"
#include "app/input/command_table.h"
#include "app/pointer/pointer.h"
#include "base/text.h"

namespace quv {
namespace {

constexpr std::size_t most_suggestions = 6, most_recent = 12, longest_history = 100;

/// Returns the commands to suggest for a typed text. If the text is an alias or the beginning of a
/// command's name, suggests only the command with this alias and the commands whose names begin
/// with the text. Otherwise suggests everything that the tool search finds. The command that Enter
/// would start comes first, then shorter names before longer ones.
std::vector<const Tool*> commands_like(std::string_view typed) {
    const std::string name = ascii_upper(typed);
    const auto meant = commands::resolve_name(typed);
    const auto begins = [&](const Tool* tool) {
        return tool->command.starts_with(name) || tool->command == meant;
    };
    std::vector<const Tool*> found = tools::search(typed);
    if (std::ranges::any_of(found, begins)) std::erase_if(found, std::not_fn(begins));
    std::ranges::stable_sort(found, {}, [&](const Tool* tool) {
        return std::tuple(tool->command != meant, !tool->command.starts_with(name),
                          tool->command.size());
    });
    if (found.size() > most_suggestions) found.resize(most_suggestions);
    return found;
}

}  // namespace

void CommandLineState::suggest() {
    browsed_.reset();
    const std::string_view typed = trim(input);
    if (typed == query) return;
    forget_suggestions();
    if (typed.empty()) return;
    query = typed;
    suggestions = commands_like(typed);
}

void CommandLineState::forget_suggestions() {
    query.clear();
    suggestions.clear();
    highlighted.reset();
}

void CommandLineState::clear() {
    input.clear();
    browsed_.reset();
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

std::string whole_text(std::span<const LogLine> log) {
    std::vector<std::string> lines;
    for (const LogLine& line : log) lines.push_back(line.text);
    return join(lines, "\n");
}

std::vector<std::string_view> recent_commands(std::span<const LogLine> log) {
    constexpr std::string_view echo = "Command: ";
    std::vector<std::string_view> recent;
    for (auto line = log.rbegin(); line != log.rend() && recent.size() < most_recent; ++line) {
        if (!line->text.starts_with(echo)) continue;
        const auto name = commands::resolve_name(std::string_view(line->text).substr(echo.size()));
        if (name && std::ranges::find(recent, *name) == recent.end()) recent.push_back(*name);
    }
    return recent;
}

bool command_line::takes_names(const App& app) { return !app.active || pointer::holds_grip(app); }

bool command_line::submit(App& app) {
    CommandLineState& state = *app.command_line;
    const std::string text = std::exchange(state.input, {});
    const std::string_view typed = trim(text);
    const auto chosen = std::exchange(state.highlighted, {});
    const bool suggested =
        chosen && *chosen < state.suggestions.size() && takes_names(app) && typed == state.query;
    if (suggested) {
        const std::string_view name = state.suggestions[*chosen]->command;
        // The history gets the name of the chosen command. Some suggestions are tools whose names
        // can't be typed, such as "CIRCLE|2P". Then the history gets the text for which the tool
        // was suggested.
        state.remember(commands::resolve_name(name) ? name : typed);
        app.start(name);
        return true;
    }
    state.remember(typed);
    return type(app, text);
}

void command_line::answer(App& app, CommandInput input) {
    CommandLineState& line = *app.command_line;
    std::string typed = line.input;
    line.clear();
    const bool taken =
        std::holds_alternative<Enter>(input) ? enter(app) : app.feed(std::move(input));
    if (!taken && app.active) line.input = std::move(typed);
}

}  // namespace quv
