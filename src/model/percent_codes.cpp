#include "model/percent_codes.h"

#include <algorithm>
#include <cstdint>
#include <optional>
#include <utility>

#include "base/code_page.h"
#include "base/fonts/text_breaks.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv {
namespace {

/// Reads the letter of a code such as "%%d" and removes it from the start of `text`. The two
/// percent signs were removed before. Returns the character for which the code stands, or nothing
/// if the code is unknown.
std::optional<std::string> take_percent_code(std::string_view& text) {
    constexpr std::pair<char, std::string_view> codes[] = {
        {'c', "Ø"},
        {'d', "°"},
        {'p', "±"},
        {'%', "%"},
        // %%u and %%o switch lines under and over the text on and off. These lines are not drawn.
        {'u', ""},
        {'o', ""}};
    for (const auto& [code, character] : codes) {
        if (!equal_ignoring_case(text.substr(0, 1), std::string_view(&code, 1))) continue;
        text.remove_prefix(1);
        return std::string(character);
    }
    constexpr std::size_t digits = 3;
    const std::string_view written = text.substr(0, digits);
    const auto number = parse_whole<std::uint8_t>(written);
    if (written.size() < digits || written.front() == '+' || !number || *number < ' ') return {};
    text.remove_prefix(digits);
    return utf8_from_windows_1252(std::string(1, static_cast<char>(*number)));
}

}  // namespace

std::string text::struck_out(std::string_view text) {
    std::string struck;
    for (std::size_t at = 0; at < text.size();) {
        const std::string_view letter = text.substr(at, letter_after(text, at) - at);
        struck += letter;
        if (!trim(letter).empty()) struck += stroke;
        at += letter.size();
    }
    return struck;
}

std::string text::replace_percent_codes(std::string_view text) {
    std::string result;
    bool strikes_out = false;
    const auto add = [&](std::string_view piece) {
        result += strikes_out ? struck_out(piece) : std::string(piece);
    };
    for (;;) {
        const std::size_t start = std::min(text.find("%%"), text.size());
        add(text.substr(0, start));
        if (start == text.size()) return result;
        text.remove_prefix(start + 2);
        if (starts_ignoring_case(text, "k")) {
            strikes_out = !strikes_out;
            text.remove_prefix(1);
        } else {
            add(take_percent_code(text).value_or("%%"));
        }
    }
}

std::string text::replace_line_codes(std::string_view text) {
    return replace_all(replace_all(text, "\\P", "\n"), "\\p", "\n");
}

std::string text::interpret_typed(std::string_view typed, Lines lines, std::string_view before) {
    if (trim_end(typed) == trim_end(before)) return std::string(typed);
    const bool breaks = lines == Lines::Several && replace_line_codes(before) == before;
    return replace_all(replace_percent_codes(breaks ? replace_line_codes(typed) : typed), line_end,
                       "\n");
}

}  // namespace quv
