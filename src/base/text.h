#pragma once

#include <string>
#include <string_view>
#include <vector>

// Small operations on UTF-8 texts. Letter case means the ASCII letters only; for
// others see letters.h.
namespace quv {

/// Without white space (every character with the Unicode property) at both ends.
std::string_view trim(std::string_view text);
std::string_view trim_end(std::string_view text);
std::string ascii_upper(std::string_view text);
std::string ascii_lower(std::string_view text);
bool equal_ignoring_case(std::string_view a, std::string_view b);
bool starts_ignoring_case(std::string_view text, std::string_view start);

/// The pieces between the separators; always at least one.
std::vector<std::string_view> split(std::string_view text, char separator);
std::string join(const std::vector<std::string>& pieces, std::string_view between);
std::string replace_all(std::string_view text, std::string_view what, std::string_view with);

/// Fills each "{}" of the pattern in turn: message("Undo {}", label).
template <class... Values>
std::string message(std::string_view pattern, const Values&... values);

/// The first of "Layer1", "Layer2" … that is not taken: `start` and a number from
/// `first` on.
template <class IsTaken>
std::string next_free_name(std::string_view start, const IsTaken& is_taken, std::size_t first = 1) {
    for (std::size_t number = first;; ++number) {
        std::string name(start);
        name += std::to_string(number);
        if (!is_taken(name)) return name;
    }
}

/// "" for 1, else "s".
inline std::string_view plural(std::size_t count) { return count == 1 ? "" : "s"; }

bool valid_utf8(std::string_view text);
/// The start of a text, at most so many bytes, that ends with a whole character.
std::string_view start_of(std::string_view text, std::size_t most_bytes);
/// Wrong bytes become U+FFFD.
std::string clean_utf8(std::string_view text);
void append_utf8(std::string& out, char32_t character);
/// The character at `position`, which moves past it; U+FFFD for wrong bytes.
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
