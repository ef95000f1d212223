#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/props.h"

// Lengths as users read and type them.
namespace quv {

/// A mark beside the unit of a drawing. In older files, which lack it, dimension styles count in
/// millimetres on sheets.
inline constexpr const char* styles_count_in_it = "stylesCountInIt";

struct UnitFormat {
    enum class Style : std::uint8_t { Decimal, Architectural, Engineering, Fractional, Scientific };
    std::string unit = "mm";
    unsigned precision = 2;          // 0 to 8
    std::uint32_t denominator = 16;  // 1 to 256
    Style format = Style::Decimal;

    static UnitFormat from_settings(const Props& settings);
    /// The object stored under "units"; the precision is "prec".
    Json to_json() const;
    bool is_in_feet_and_inches() const {
        return format == Style::Architectural || format == Style::Engineering;
    }
    friend bool operator==(const UnitFormat&, const UnitFormat&) = default;
};
std::string_view unit_style_name(UnitFormat::Style style);

namespace units {

std::string format_length(const UnitFormat& format, double length, unsigned precision);
/// With how many decimals a length shows its first four digits, without zeros at the end.
unsigned needed_decimals(const UnitFormat& format, double length);
/// Of a unit by its short name; 1 for every other.
double mm_per_unit(std::string_view unit);
/// The short name of a unit that goes by any of its names, whatever the letter case:
/// "Inches" are "in". Empty when it is none, such as "unitless".
std::string_view short_name(std::string_view unit);
/// "inches" for "in".
std::string_view long_name(std::string_view unit);
/// By what a length is multiplied that was in one unit and is in another. Nothing when
/// one of them is none.
std::optional<double> conversion(std::string_view from, std::string_view to);
/// Without the digits that calculating adds: 0.3 in metres and back is 0.3 again.
double tidy(double converted);
/// "5", "5'-6 1/2\"", "10mm": in units of the drawing.
std::optional<double> parse_length(std::string_view text, std::string_view drawing_unit);
/// A number, or feet and inches in inches.
std::optional<double> parse_number(std::string_view text);
std::optional<double> parse_inches(std::string_view text);
std::optional<double> parse_fraction(std::string_view text);

}  // namespace units
}  // namespace quv
