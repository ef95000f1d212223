#pragma once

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

/// The fewest digits that read back to the same value, never in exponent form
/// between 1e-5 and 1e16; "-0" for the negative zero, "inf", "nan".
std::string format_shortest(double value);
void append_shortest(std::string& out, double value);

/// Exactly `decimals` decimals, correctly rounded; a value that shows as zero
/// has no sign.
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
