#pragma once

#include <string>
#include <string_view>
#include <vector>

// Basic functions for UTF-8 texts. Letter case concerns only the letters A to Z here; letters.h
// knows every alphabet.
namespace quv {

/// Returns a text without the white space at both ends. All of Unicode's white space counts, such
/// as the no-break space.
std::string_view trim(std::string_view text);
std::string_view trim_end(std::string_view text);
/// Whether a character is one of the digits 0 to 9.
constexpr bool is_digit(char32_t character) { return character >= U'0' && character <= U'9'; }
std::string ascii_upper(std::string_view text);
std::string ascii_lower(std::string_view text);
bool equal_ignoring_case(std::string_view a, std::string_view b);
bool starts_ignoring_case(std::string_view text, std::string_view start);

/// Returns the pieces between the separators. An empty text gives one empty piece.
std::vector<std::string_view> split(std::string_view text, char separator);
std::string join(const std::vector<std::string>& pieces, std::string_view between);
std::string replace_all(std::string_view text, std::string_view what, std::string_view with);

/// Returns the pattern with each "{}" replaced by the next value: message("Undo {}", label).
template <class... Values>
std::string message(std::string_view pattern, const Values&... values);

/// Returns the first of the names "Layer1", "Layer2" … that is not taken. `start` is the part
/// before the number, and `first` the number to begin with.
template <class IsTaken>
std::string next_free_name(std::string_view start, const IsTaken& is_taken, std::size_t first = 1) {
    for (std::size_t number = first;; ++number) {
        std::string name(start);
        name += std::to_string(number);
        if (!is_taken(name)) return name;
    }
}

/// Returns the ending of a noun for a number of things: "" for 1, otherwise "s".
inline std::string_view plural(std::size_t count) { return count == 1 ? "" : "s"; }

inline constexpr std::string_view no_break_space = "\u00A0";

bool valid_utf8(std::string_view text);
/// Returns the start of a text, at most `most_bytes` long, without cutting a character in two.
std::string_view start_of(std::string_view text, std::size_t most_bytes);
/// Returns a text in which U+FFFD replaces all invalid bytes.
std::string clean_utf8(std::string_view text);
void append_utf8(std::string& out, char32_t character);
/// Returns the character at `position` and moves `position` behind it. Invalid bytes give U+FFFD.
char32_t next_character(std::string_view text, std::size_t& position);

// --- details ---------------------------------------------------------------

std::string message_of(std::string_view pattern, const std::vector<std::string>& values);
inline std::string message_value(std::string_view value) { return std::string(value); }
template <class Number>
requires std::is_integral_v<Number> std::string message_value(Number value) {
    return std::to_string(value);
}
template <class... Values>
std::string message(std::string_view pattern, const Values&... values) {
    return message_of(pattern, {message_value(values)...});
}

}  // namespace quv
