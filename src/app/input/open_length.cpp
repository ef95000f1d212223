/*
 * Reads the typed line backwards to find a blank that may be Enter or part of a length, and
 * settles it by the next character. `waits_behind` judges the text before a blank, and
 * `waiting_blank` uses it to find such a blank near the end of the line. `enter` then asks
 * `goes_on`, and submits the first part if the length is over. No flag marks a waiting blank: it
 * is found anew from the text.
 */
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

/// The feet of "5'" and "@3,5'", also before the dash of "5' - 6".
bool ends_with_feet(std::string_view text) {
    if (text.ends_with(" -")) text.remove_suffix(2);
    if (!text.ends_with('\'')) return false;
    text.remove_suffix(1);
    const std::string_view before = without_digits_at_end(text);
    // In "1.5'" the digits stop at a point, so these are not whole feet.
    return before.size() < text.size() && !before.ends_with('.') && !before.ends_with('<');
}

/// "5", "3,5" or "@-5", but not "1.5", "1/2" or "10<45". Nobody writes "0 1/2".
bool ends_with_whole_number(std::string_view text) {
    std::string_view before = without_digits_at_end(text);
    // This refuses a text without digits at its end as well as a plain "0", since the search finds
    // nothing in either.
    if (text.substr(before.size()).find_first_not_of('0') == std::string_view::npos) return false;
    while (before.ends_with('-')) before.remove_suffix(1);
    return before.empty() ||
           std::string_view(",@*#+").find(before.back()) != std::string_view::npos;
}

/// "5'6", "5'-0" or "5' 6".
bool ends_with_whole_inches(std::string_view text) {
    std::string_view before = without_digits_at_end(text);
    if (before.size() == text.size()) return false;
    while (before.ends_with('-') || before.ends_with(' ')) before.remove_suffix(1);
    return ends_with_feet(before);
}

bool shows_fractions(const App& app) {
    const auto format = UnitFormat::from_settings(app.space().doc.settings).format;
    return format == UnitFormat::Style::Architectural || format == UnitFormat::Style::Fractional;
}

/// The blank that waits: behind it stand at most a dash, or the first digits of inches or a
/// fraction.
std::optional<std::size_t> waiting_blank(const App& app, std::string_view typed) {
    std::string_view before = without_digits_at_end(typed);
    // The dash stops the search for digits, so "5' -" still has it here. Without it, the text ends
    // with the blank.
    if (typed.ends_with(" -")) before.remove_suffix(1);
    if (!before.ends_with(' ')) return {};
    const std::size_t blank = before.size() - 1;
    if (!waits_behind(app, typed.substr(0, blank))) return {};
    return blank;
}

/// Whether what is typed next belongs to the length before the blank.
bool goes_on(std::string_view before, std::string_view behind, char next) {
    if (behind == "-") return next == ' ';  // else it is the minus of another answer
    if (is_digit(next)) return true;
    const bool are_inches = ends_with_feet(before);
    if (behind.empty()) return are_inches && next == '-';
    // Behind "5' 6" the inches can go on as "6.5" or "6 1/2", or the point with a comma. Behind "5
    // 1" only a slash makes the 1 part of a fraction, so another blank enters "5" and leaves "1"
    // typed.
    const std::string_view others = are_inches ? "/\". ,<-" : "/";
    return others.find(next) != std::string_view::npos;
}

}  // namespace

bool waits_behind(const App& app, std::string_view typed) {
    if (!app.active || !app.active->command.prompt().takes.length) return false;
    return ends_with_feet(typed) || ends_with_whole_inches(typed) ||
           (ends_with_whole_number(typed) && shows_fractions(app));
}

bool enter(App& app, char next) {
    std::string& typed = app.command_line->input;
    const auto blank = waiting_blank(app, typed);
    if (!blank) return false;
    // Both parts are copies, since the input line is overwritten before `behind` is put back.
    const std::string before = typed.substr(0, *blank), behind = typed.substr(*blank + 1);
    if (goes_on(before, behind, next)) return false;
    typed = before;
    command_line::submit(app);
    app.command_line->input = behind;
    return true;
}

}  // namespace quv::open_length
