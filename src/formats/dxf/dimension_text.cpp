#include "formats/dxf/dimension_text.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "formats/dxf/entities.h"

namespace quv::io_dxf {
namespace {

/// Whether the character at `at` is a point or a comma with a digit behind it, as in "3.5".
bool is_decimal_mark(std::string_view text, std::size_t at) {
    return (text[at] == '.' || text[at] == ',') && at + 1 < text.size() && is_digit(text[at + 1]);
}

/// Removes a number such as "3.50", "3,5" or ".5" from the start of a text and returns it. Returns
/// nothing if the text begins with no number.
std::optional<double> take_number(std::string_view& text) {
    std::size_t end = 0;
    while (end < text.size() && (is_digit(text[end]) || is_decimal_mark(text, end))) ++end;
    std::string digits(text.substr(0, end));
    std::ranges::replace(digits, ',', '.');
    const auto number = read_number(digits);
    if (number) text.remove_prefix(end);
    return number;
}

/// Removes `wanted` from the start of `text`, where the number of blanks and final zeros may
/// differ: "12.50 m" begins with "12.5". Returns false if `text` begins with something else.
bool take_alike(std::string_view& text, std::string_view wanted) {
    for (;;) {
        wanted = trim(wanted);
        if (wanted.empty()) return true;
        text = trim(text);
        if (text.empty()) return false;
        const auto number = take_number(text), wanted_number = take_number(wanted);
        if (number.has_value() != wanted_number.has_value()) return false;
        if (number && std::abs(*number - *wanted_number) > 1e-9 * std::abs(*number)) return false;
        if (number) continue;
        if (text.front() != wanted.front()) return false;
        text.remove_prefix(1);
        wanted.remove_prefix(1);
    }
}

/// Whether a text begins with a tolerance such as "0/-0.03".
bool is_tolerance(std::string_view text) {
    take_number(text);
    text = trim(text);
    return text.starts_with('/') && trim(text.substr(1)).starts_with('-');
}

/// Whether a text directly behind a number continues that number. "/2" behind "1" does, since it
/// makes a fraction, and so does a raised digit such as "⁵".
bool continues_number(std::string_view text) {
    if (is_tolerance(text)) return false;
    std::size_t at = 0;
    return !text.empty() && (is_digit(text.front()) || text.front() == '/' ||
                             raised_digits.find(next_character(text, at)) != raised_digits.npos);
}

}  // namespace

bool read_alike(std::string_view one, std::string_view other) {
    return take_alike(one, other) && trim(one).empty();
}

std::optional<std::string> following_text(std::string_view shown, std::string_view measured) {
    const auto has = [&](char sign) { return shown.find(sign) != shown.npos; };
    if (has('[') || (has('\'') && has('"'))) return {};
    std::optional<std::string> following;
    for (std::size_t at = 0, next = 0; at < shown.size(); at = next) {
        next_character(shown, next);
        if (trim(shown.substr(at, next - at)).empty()) continue;
        const std::string_view before = shown.substr(0, at), left = trim_end(before);
        const bool within_number =
            !left.empty() && (is_digit(left.back()) || left.back() == '/' ||
                              (left.size() == at && is_decimal_mark(shown, at - 1)));
        if (within_number) continue;
        std::string_view behind = shown.substr(at);
        if (!take_alike(behind, measured) || continues_number(trim(behind))) continue;
        if (following) return {};
        following = std::string(before) + "<>" + std::string(behind);
    }
    return following;
}

std::size_t most_decimals(std::string_view text) {
    std::size_t most = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        if (!is_decimal_mark(text, at)) continue;
        const std::size_t end = std::min(text.find_first_not_of("0123456789", at + 1), text.size());
        most = std::max(most, end - at - 1);
    }
    const auto is_raised = [](std::string_view line) {
        return trim(line).size() == 1 && is_digit(trim(line).front()) && trim(line) != "0";
    };
    return most > 0 && std::ranges::any_of(split(text, '\n'), is_raised) ? most + 1 : most;
}

}  // namespace quv::io_dxf
