/*
 * Translates between the stored numbers of properties and the text in their fields. Angles are
 * stored in radians but shown and typed in degrees, and a negative transparency stands for
 * ByLayer. `parse` removes spaces and decorations such as "°", then lets `parse_kind` choose the
 * reader for the kind. Transparency takes its own path before that.
 */
#include "app/properties/typed_values.h"

#include <algorithm>
#include <cmath>

#include "base/numbers.h"
#include "base/text.h"
#include "model/point.h"

namespace quv::properties {
namespace {

constexpr double degree = pi / 180;

// Leaves the text untouched if the ending doesn't match, so callers can try several endings in a
// row.
bool strip(std::string_view& text, std::string_view end) {
    if (!text.ends_with(end)) return false;
    text.remove_suffix(end.size());
    return true;
}

std::optional<double> parse_transparency(std::string_view typed) {
    if (equal_ignoring_case(typed, "bylayer")) return -1;
    while (strip(typed, "%")) continue;
    const auto percent = parse_number(typed);
    // Percentages outside 0 to 90 are rejected, not clamped.
    return percent && *percent >= 0 && *percent <= 90 ? percent : std::nullopt;
}

/// Reads an area such as "12", "12 mm²", "12mm^2" or "12 mm2". "12 mm" also means square
/// millimetres.
std::optional<double> parse_area(std::string_view typed, const UnitFormat& units) {
    const std::string lower = ascii_lower(typed);
    std::string_view text = lower;
    // This must come before the exponent is removed: "12" would otherwise lose its 2. A number
    // without a unit is taken as it is, in the drawing's own unit.
    const auto plain = parse_number(text);
    if (plain) return plain;
    if (!strip(text, "²") && !strip(text, "^2")) strip(text, "2");
    // "m" has to be last, because "mm" and "cm" end with it, too. If it came first, "12 mm" would
    // become "12 m", which isn't a number, and the loop would give up.
    for (const std::string_view unit : {"mm", "cm", "km", "ft", "in", "m"}) {
        if (!strip(text, unit)) continue;
        const auto number = parse_number(trim(text));
        if (!number) return {};
        const double factor = units::mm_per_unit(unit) / units::mm_per_unit(units.unit);
        // The length factor applies once for each dimension. In a drawing in millimetres, "3 cm²"
        // has the factor 10 and gives 3 * 10 * 10 = 300.
        return *number * factor * factor;
    }
    return {};
}

std::optional<double> parse_kind(Property::Kind kind, std::string_view typed,
                                 const UnitFormat& units) {
    switch (kind) {
        case Property::Kind::Length:
            return units::parse_length(typed, units.unit);
        case Property::Kind::Area:
            return parse_area(typed, units);
        case Property::Kind::Angle: {
            const auto degrees = parse_number(typed);
            return degrees ? std::optional(*degrees * degree) : std::nullopt;
        }
        default:
            return parse_number(typed);
    }
}

}  // namespace

std::string format(Property::Kind kind, double value, const UnitFormat& units) {
    // Fields show at least two decimals, even if the drawing's precision is lower. Angles are also
    // limited to six, so a precision of 8 gives 6 there.
    const unsigned precision = std::max(units.precision, 2u);
    switch (kind) {
        case Property::Kind::Length:
            return units::format_length(units, value, precision);
        case Property::Kind::Angle:
            return format_fixed_decimals(value / degree, std::min(precision, 6u)) + "°";
        case Property::Kind::Area:
            return format_fixed_decimals(value, precision);
        case Property::Kind::Transparency:
            if (value < 0) return "ByLayer";
            [[fallthrough]];
        default:
            return format_fixed_decimals(value, 4);
    }
}

std::optional<double> parse(Property::Kind kind, std::string_view typed, const UnitFormat& units) {
    typed = trim(typed);
    if (kind == Property::Kind::Transparency) return parse_transparency(typed);
    while (strip(typed, "°")) continue;
    while (strip(typed, " sq")) continue;
    const auto value = parse_kind(kind, trim(typed), units);
    // Infinite values and NaN are rejected here, including those that arise when a unit is
    // converted.
    return value && std::isfinite(*value) ? value : std::nullopt;
}

}  // namespace quv::properties
