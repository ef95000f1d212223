#include "app/input/open_length.h"

#include <algorithm>
#include <optional>

#include "app/app.h"
#include "app/input/command_line.h"

namespace quv::open_length {
namespace {

bool is_digit(char c) { return c >= '0' && c <= '9'; }

std::string_view without_digits_at_end(std::string_view text) {
    while (!text.empty() && is_digit(text.back())) text.remove_suffix(1);
    return text;
}

/// "5", "3,5", "@-5" or "2'-6", but not "1.5", "1/2" or "10<45".
bool ends_with_whole_number(std::string_view text) {
    std::string_view before = without_digits_at_end(text);
    if (before.size() == text.size()) return false;
    while (before.ends_with('-')) before.remove_suffix(1);
    return before.empty() ||
           std::string_view(",'@*#+").find(before.back()) != std::string_view::npos;
}

bool shows_fractions(const App& app) {
    const auto format = UnitFormat::from_settings(app.space().doc.settings).format;
    return format == UnitFormat::Style::Architectural || format == UnitFormat::Style::Fractional;
}

/// The blank that waits: behind it stand at most the first digits of a fraction.
std::optional<std::size_t> waiting_blank(const App& app, std::string_view typed) {
    const std::string_view before = without_digits_at_end(typed);
    if (!before.ends_with(' ')) return {};
    const std::size_t blank = before.size() - 1;
    if (!waits_behind(app, typed.substr(0, blank))) return {};
    return blank;
}

}  // namespace

bool waits_behind(const App& app, std::string_view typed) {
    return app.active && app.active->command.prompt().takes.length &&
           ends_with_whole_number(typed) && shows_fractions(app);
}

bool goes_on(const App& app, std::string_view typed, char next) {
    const auto blank = waiting_blank(app, typed);
    return !blank || is_digit(next) || (next == '/' && *blank + 1 < typed.size());
}

void enter(App& app) {
    std::string& typed = app.command_line->input;
    const auto blank = waiting_blank(app, typed);
    if (!blank) return;
    const std::string rest = typed.substr(*blank + 1);
    typed.resize(*blank);
    command_line::submit(app);
    app.command_line->input = rest;
}

}  // namespace quv::open_length
