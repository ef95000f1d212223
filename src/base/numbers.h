#pragma once

#include <charconv>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

// The one reader and the one writer of numbers. Neither looks at the locale.
namespace quv {

/// A whole text as a decimal number: optional sign, digits, point, exponent.
/// No blanks, no hexadecimal, no words such as "inf". Too large gives nothing.
std::optional<double> parse_number(std::string_view text);

/// A whole text as an integer: optional sign, digits. One that does not fit the
/// type gives nothing.
template <class Integer>
std::optional<Integer> parse_whole(std::string_view text, int base = 10) {
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    Integer value = 0;
    const char* const end = text.data() + text.size();
    const auto [stop, error] = std::from_chars(text.data(), end, value, base);
    if (error != std::errc() || stop != end) return std::nullopt;
    return value;
}

/// The fewest digits that read back to the same value, never in exponent form;
/// no point behind a whole number; "-0" for the negative zero, "inf", "nan".
std::string format_shortest(double value);
void append_shortest(std::string& out, double value);
/// For people, who typed fewer decimals than a calculation has left: at most nine.
std::string format_readable(double value);
/// The same for a value of single precision: 3.32f gives "3.32".
std::string format_shortest_single(float value);

/// A number as JSON text, for writers of many records: always with a point or
/// an exponent ("2.0", "1e300"), so that it reads back as a floating number;
/// "null" when it is infinite or not a number.
void append_json_number(std::string& out, double value);

/// Exactly `decimals` decimals. Halves round away from zero, as on a pocket calculator:
/// 2.675 gives "2.68". A value that shows as zero has no sign.
std::string format_fixed_decimals(double value, unsigned decimals);

/// "1,234,567"
std::string fmt_thousands(std::uint64_t value);

/// Truncates towards zero, keeps to the range of the integer type, and gives 0
/// for a value that is not a number.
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
