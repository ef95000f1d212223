#pragma once

#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

// Converts numbers from and to text. All parts of the program use these functions: they ignore the
// locale, so the decimal separator is always a point.
namespace quv {

/// Reads a whole text as a decimal number with optional sign, point and exponent. Returns nothing
/// for white space, hexadecimal numbers, words such as "inf", and numbers that are too large.
std::optional<double> parse_number(std::string_view text);

/// Reads a whole text as an integer with an optional sign. Returns nothing if the text contains
/// anything else, or if the number doesn't fit into the type.
template <class Integer>
std::optional<Integer> parse_whole(std::string_view text, int base = 10) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Integer value = 0;
    const char* const end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value, base);
    if (error != std::errc() || stop != end) return std::nullopt;
    return value;
}

/// Writes a number with the fewest digits that read back to the same value, never with an exponent.
/// Whole numbers have no point: 2.0 gives "2". Negative zero gives "-0".
std::string format_shortest(double value);
void append_shortest(std::string& out, double value);
/// Writes a number for the user, without the rounding errors of calculations: 0.1 + 0.2 gives
/// "0.3". Rounds to nine decimals. Two kinds of numbers keep all their digits: numbers from a
/// million on, and tiny ones that would be rounded to 0.
std::string format_readable(double value);
/// Writes a number of single precision with the fewest digits that read back to the same value:
/// 3.32f gives "3.32", although it is 3.3199999332… as a double.
std::string format_shortest_single(float value);

/// Appends a number as JSON text. It always has a point or an exponent ("2.0", "1e300"), so that it
/// reads back as a floating-point number. Infinity and NaN become "null".
void append_json_number(std::string& out, double value);

/// Writes a number with exactly `decimals` decimals. Halves round away from zero, as on a pocket
/// calculator: 2.675 gives "2.68". A result of zero has no minus sign.
std::string format_fixed_decimals(double value, unsigned decimals);

/// Writes an integer with commas between groups of three digits: "1,234,567".
std::string fmt_thousands(std::uint64_t value);

/// Converts a number to an integer type and cuts off its decimals. A number beyond the range of the
/// type becomes the nearest limit, and NaN becomes 0.
template <class Integer>
Integer saturate(double value) {
    if (std::isnan(value)) return 0;
    constexpr auto lowest = std::numeric_limits<Integer>::min();
    constexpr auto highest = std::numeric_limits<Integer>::max();
    if (value <= static_cast<double>(lowest)) return lowest;
    if (value >= static_cast<double>(highest)) return highest;
    return static_cast<Integer>(value);
}

}  // namespace quv
