#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/props.h"

// Converts lengths between units, formats them for users and reads what users type.
namespace quv {

/// Key of a flag in the setting "units". In drawings with this flag, all lengths in dimension
/// styles are in the unit of the drawing. In older files without the flag, the styles of dimensions
/// on paper have their lengths in millimetres.
inline constexpr const char* dim_styles_use_drawing_unit = "stylesCountInIt";

/// The unit of a drawing, and how lengths are written.
struct UnitFormat {
    enum class Style : std::uint8_t { Decimal, Architectural, Engineering, Fractional, Scientific };
    std::string unit = "mm";
    unsigned precision = 2;          // decimal places, 0 to 8
    std::uint32_t denominator = 16;  // of the smallest fraction that is shown: 16 for 1/16
    Style format = Style::Decimal;

    static UnitFormat from_settings(const Props& settings);
    /// Returns the object that is stored as the setting "units". The precision is a setting of its
    /// own, "prec".
    Json to_json() const;
    bool is_in_feet_and_inches() const {
        return format == Style::Architectural || format == Style::Engineering;
    }
    friend bool operator==(const UnitFormat&, const UnitFormat&) = default;
};
std::string_view unit_style_name(UnitFormat::Style style);

namespace units {

/// Returns the length as a number in the unit that the user sees: in inches if the format writes
/// feet and inches, else in the unit of the drawing.
double shown_value(const UnitFormat& format, double length);
std::string format_length(const UnitFormat& format, double length, unsigned precision);
/// Returns how many decimals a length needs to show its first four digits, without zeros at the
/// end: 1 for 12.5, and 3 for 0.025.
unsigned needed_decimals(const UnitFormat& format, double length);
/// Returns the length of a unit in millimetres: 25.4 for "in". Returns 1 for any text that isn't
/// the short name of a unit.
double mm_per_unit(std::string_view unit);
/// Returns the short name of a unit: "in" for "Inches". Knows all names of each unit, in any letter
/// case. Returns an empty text for an unknown name, such as "unitless".
std::string_view short_name(std::string_view unit);
/// Returns the long name of a unit, given by its short name: "inches" for "in".
std::string_view long_name(std::string_view unit);
/// Returns the factor that converts a length into another unit: 25.4 from "in" to "mm". Returns
/// nothing if one of the two is not a unit.
std::optional<double> conversion(std::string_view from, std::string_view to);
/// Returns the factor by which a change of unit multiplies the lengths that users see. Usually this
/// is `growth`, the factor for the stored lengths. If users see feet and inches before and after,
/// the lengths look the same, and the factor is 1.
double number_growth(const UnitFormat& from, const UnitFormat& to, double growth);
/// Removes rounding errors from a converted length by rounding it to 12 digits. So 0.3 is 0.3 again
/// after it was converted to metres and back.
double tidy(double converted);
/// Reads a typed length such as "5", "5'-6 1/2\"" or "10mm", and returns it in units of the
/// drawing.
std::optional<double> parse_length(std::string_view text, std::string_view drawing_unit);
/// Reads a number such as "2.5", or a length in feet and inches such as "1'-6", which gives 18
/// inches.
std::optional<double> parse_number(std::string_view text);
std::optional<double> parse_inches(std::string_view text);
std::optional<double> parse_fraction(std::string_view text);

}  // namespace units
}  // namespace quv
