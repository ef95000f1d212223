/*
 * Turns lengths into text in the drawing's unit format, reads typed lengths back, and converts
 * between units. `UnitFormat::from_settings` supplies the format. `format_length` first calls
 * `shown_value`, which changes to inches for feet-and-inches formats, then formats the size
 * without its sign in the styles other than decimal, and puts the minus in front at the end.
 * Parsing goes the other way: `parse_length` finds the unit, and `parse_number` tries a plain
 * number before feet, inches and fractions. Text that can't be read gives an empty optional
 * instead of zero.
 */
#include "model/units.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <numeric>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/geometry/geom.h"
#include "model/settings.h"

namespace quv {

namespace {
// Must stay in the order of `UnitFormat::Style`, because the code below converts between index and
// enum value in both directions.
constexpr std::array<std::string_view, 5> style_names{"decimal", "architectural", "engineering",
                                                      "fractional", "scientific"};
}

std::string_view unit_style_name(UnitFormat::Style style) {
    return style_names[static_cast<std::size_t>(style)];
}

// Starts from the default format and replaces only what the settings hold in a usable form. An
// unknown style name, for example, leaves the default style in place.
UnitFormat UnitFormat::from_settings(const Props& settings) {
    UnitFormat format;
    const Json* stored = settings.find("units");
    if (const auto unit = json_as_text(json_member(stored, "insertion"))) format.unit = *unit;
    if (const auto name = json_as_text(json_member(stored, "format"))) {
        const auto found = std::find(style_names.begin(), style_names.end(), *name);
        if (found != style_names.end()) format.format = Style(found - style_names.begin());
    }
    const Json* denominator = json_member(stored, "denominator");
    // Negative numbers are refused here, because reading them as unsigned below would turn them
    // into huge ones.
    if (denominator && denominator->is_number_integer() &&
        (denominator->is_number_unsigned() || denominator->get<std::int64_t>() >= 0)) {
        const auto low = static_cast<std::uint32_t>(denominator->get<std::uint64_t>());
        // Keeps the denominator usable as a divisor: 0 becomes 1, and 1000 becomes 256.
        format.denominator = std::clamp<std::uint32_t>(low, 1, 256);
    }
    format.precision = saturate<std::uint8_t>(setting::number(settings, "prec"));
    return format;
}

// The precision isn't part of this object. `from_settings` reads it from the separate setting
// "prec".
Json UnitFormat::to_json() const {
    return {{"insertion", unit},
            {"format", unit_style_name(format)},
            {"denominator", std::uint64_t{denominator}},
            {dim_styles_use_drawing_unit, true}};
}

namespace units {

namespace {

/// Tolerance for rounding errors, as a share of the smallest step that is shown. A length that was
/// converted from feet can differ this much from a round number of inches.
constexpr double a_hair = 1e-4;

/// All names of units with their short names. The plural is the last name of each unit, because
/// `long_name` returns the last one.
constexpr std::pair<std::string_view, std::string_view> unit_names[] = {
    {"in", "in"},   {"inch", "in"},        {"inches", "in"}, {"ft", "ft"},
    {"foot", "ft"}, {"feet", "ft"},        {"mi", "mi"},     {"miles", "mi"},
    {"mm", "mm"},   {"millimeters", "mm"}, {"cm", "cm"},     {"centimeters", "cm"},
    {"m", "m"},     {"meters", "m"},       {"km", "km"},     {"kilometers", "km"}};

/// A length as a whole number and a reduced fraction, such as 6 1/2.
struct Mixed {
    double whole;
    std::uint32_t numerator, denominator;

    // `value` must not be negative, since the fraction counts upwards from the floor, and `finest`
    // must be at least 1. With 6.5 and 16, the whole is 6 and the numerator 8, which is reduced to
    // 1/2.
    Mixed(double value, std::uint32_t finest) : whole(std::floor(value)), denominator(finest) {
        // Rounds a half up, even if it is slightly too small because of a rounding error.
        numerator = saturate<std::uint32_t>(std::floor((value - whole) * finest + 0.5 + a_hair));
        // The fraction can round up to a full unit: 5.99 in sixteenths gives 16/16, which becomes
        // 6 and no fraction.
        if (numerator == finest) {
            whole += 1;
            numerator = 0;
        }
        // For a numerator of 0, the divisor is the denominator itself, so the fraction becomes
        // 0/1.
        const std::uint32_t common = std::gcd(numerator, denominator);
        numerator /= common;
        denominator /= common;
    }

    // `show_zero_whole` keeps the zero after feet, as in 1'-0 1/2", while half an inch alone is
    // just 1/2".
    std::string text(bool show_zero_whole) const {
        const std::string whole_text = format_fixed_decimals(whole, 0);
        if (numerator == 0) return whole_text;
        const std::string fraction = message("{}/{}", numerator, denominator);
        return whole == 0 && !show_zero_whole ? fraction : whole_text + " " + fraction;
    }
};

std::string with_feet(double feet, const std::string& inches) {
    return (feet > 0 ? format_fixed_decimals(feet, 0) + "'-" : "") + inches + "\"";
}

std::string architectural(double inches, std::uint32_t finest) {
    double feet = std::floor(inches / 12);
    Mixed rest(inches - 12 * feet, finest);
    // Rounding can fill up the last inch. With 23.99 inches in sixteenths, feet is 1 and the rest
    // rounds to 12, so the result is 2'-0" and not 1'-12".
    if (rest.whole > 11) {
        feet += 1;
        rest.whole -= 12;
    }
    return with_feet(feet, rest.text(feet > 0));
}

std::string engineering(double inches, unsigned precision) {
    double feet = std::floor(inches / 12);
    const double near = a_hair / std::pow(10, precision);
    std::string rest =
        format_fixed_decimals(geom::without_rounding_error(inches - 12 * feet, near), precision);
    // Checks the rounded text, because only rounding can bring the rest up to 12: 23.999 inches
    // with two decimals leave "12.00", which becomes 2'-0.00".
    if (quv::parse_number(rest).value_or(0) >= 12) {
        feet += 1;
        rest = format_fixed_decimals(0, precision);
    }
    return with_feet(feet, rest);
}

/// Formats a number in scientific notation, such as "1.25E-03".
std::string scientific(double value, unsigned precision) {
    // `value` must be finite, or the text has no "e" to split at. Both callers check this first.
    char text[32];
    const char* end = std::to_chars(text, std::end(text), value, std::chars_format::scientific).ptr;
    const char* mark = std::find<const char*>(text, end, 'e');
    int exponent = parse_whole<int>({mark + 1, end}).value_or(0);
    std::string digits =
        format_fixed_decimals(quv::parse_number({text, mark}).value_or(0), precision);
    // Rounding the digits can add a place: 9996 with two decimals is 9.996e+03, whose digits round
    // to "10.00", so the result is 1.00E+04.
    if (digits.starts_with("10")) {
        digits = format_fixed_decimals(1, precision);
        ++exponent;
    }
    const int size = std::abs(exponent);
    return message("{}E{}{}{}", digits, exponent < 0 ? "-" : "+", size < 10 ? "0" : "", size);
}

/// Converts a length into another unit. The ratio of the units is reduced to whole numbers first,
/// so that a foot is exactly 12 inches.
double converted(double length, std::string_view from, std::string_view to) {
    // In tenths of a millimetre, inch and foot are the whole numbers 254 and 3048, which reduce to
    // 1 and 12. No unit is shorter than 1 mm, so the divisor can't be 0.
    const auto tenths_of_mm = [](std::string_view unit) {
        return saturate<std::uint64_t>(std::round(mm_per_unit(unit) * 10));
    };
    const std::uint64_t had = tenths_of_mm(from), has = tenths_of_mm(to);
    const std::uint64_t common = std::gcd(had, has);
    return length * static_cast<double>(had / common) / static_cast<double>(has / common);
}

std::string_view without_trailing_quotes(std::string_view text) {
    while (text.ends_with('"')) text.remove_suffix(1);
    return trim(text);
}

// Returns inches. The caller has already removed a leading minus, so hyphens after the foot mark
// are separators: 5'-6 1/2" gives 60 + 6.5 = 66.5.
std::optional<double> parse_feet_and_inches(std::string_view text) {
    const std::size_t mark = text.find('\'');
    if (mark == text.npos) return parse_inches(without_trailing_quotes(text));
    const std::optional<double> feet = quv::parse_number(trim(text.substr(0, mark)));
    if (!feet) return std::nullopt;
    std::string_view rest = trim(text.substr(mark + 1));
    while (rest.starts_with('-')) rest.remove_prefix(1);
    rest = trim(rest);
    if (rest.empty()) return *feet * 12;
    const std::optional<double> inches = parse_inches(without_trailing_quotes(rest));
    return inches ? std::optional(*feet * 12 + *inches) : std::nullopt;
}

}  // namespace

double shown_value(const UnitFormat& format, double length) {
    return format.is_in_feet_and_inches() ? converted(length, format.unit, "in") : length;
}

std::string format_length(const UnitFormat& format, double length, unsigned precision) {
    using Style = UnitFormat::Style;
    const double value = shown_value(format, length);
    if (!std::isfinite(value)) return "0";
    if (format.format == Style::Decimal) return format_fixed_decimals(value, precision);

    // A format that wasn't read by `from_settings` may have a denominator of 0, which `Mixed`
    // can't take.
    const std::uint32_t finest = std::max(1U, format.denominator);
    // The styles below split lengths with `floor`, which would turn -6.5 into -7 and a half.
    const double size = std::abs(value);
    std::string text;
    switch (format.format) {
        case Style::Architectural:
            text = architectural(size, finest);
            break;
        case Style::Engineering:
            text = engineering(size, precision);
            break;
        case Style::Fractional:
            text = Mixed(size, finest).text(false);
            break;
        default:
            text = scientific(size, precision);
    }
    // A small negative length may round to nothing. Without this check, -0.01 in sixteenths would
    // be shown as "-0".
    const bool shows_zero = value == 0 || text.find_first_of("123456789") == text.npos;
    return value < 0 && !shows_zero ? "-" + text : text;
}

// Returns how many decimals show the first four significant digits of a length without trailing
// zeros.
unsigned needed_decimals(const UnitFormat& format, double length) {
    const double value = std::abs(shown_value(format, length));
    if (!std::isfinite(value) || value < 1e-12) return 0;
    const std::string text = scientific(value, 3);  // such as "2.500E-02"
    const std::size_t exponent = text.find('E');
    // In "2.500E-02" the last digit that counts is at index 2, which makes one decimal. The
    // exponent of -2 moves the point two places, so 0.025 needs 1 + 2 = 3 decimals. For 1500 the
    // result would be negative and becomes 0.
    const auto decimals = static_cast<int>(text.find_last_not_of("0.", exponent - 1)) - 1;
    const int moved = format.format == UnitFormat::Style::Scientific
                          ? 0
                          : parse_whole<int>(text.substr(exponent + 1)).value_or(0);
    return static_cast<unsigned>(std::max(std::max(decimals, 0) - moved, 0));
}

// Knows only the short names, in lower case. Everything else, including "mm", counts as one
// millimetre.
double mm_per_unit(std::string_view unit) {
    constexpr std::array<std::pair<std::string_view, double>, 6> factors{
        {{"m", 1000}, {"cm", 10}, {"km", 1e6}, {"mi", 1609344}, {"in", 25.4}, {"ft", 304.8}}};
    for (const auto& [name, millimetres] : factors) {
        if (name == unit) return millimetres;
    }
    return 1;
}

std::string_view short_name(std::string_view unit) {
    for (const auto& [name, short_name] : unit_names) {
        if (equal_ignoring_case(name, unit)) return short_name;
    }
    return {};
}

std::string_view long_name(std::string_view unit) {
    std::string_view last;
    for (const auto& [name, short_name] : unit_names) {
        if (short_name == unit) last = name;
    }
    return last;
}

// Looks up the short names first, because `mm_per_unit` would take an unknown name for
// millimetres. From "feet" to "inches" the result is 12.
std::optional<double> conversion(std::string_view from, std::string_view to) {
    const std::string_view old_unit = short_name(from), new_unit = short_name(to);
    if (old_unit.empty() || new_unit.empty()) return {};
    return converted(1, old_unit, new_unit);
}

// Returns the factor by which shown numbers change when lengths grow by `growth` and the format
// changes. If lengths in feet were shown as they are and are now shown in feet and inches, the
// factor is 12 for a growth of 1.
double number_growth(const UnitFormat& from, const UnitFormat& to, double growth) {
    return tidy(growth * shown_value(to, 1) / shown_value(from, 1));
}

// Writing the number with 12 significant digits and reading it back drops rounding errors:
// 0.30000000000000004 becomes 0.3.
double tidy(double converted) {
    char text[32];
    const auto end = std::to_chars(text, std::end(text), converted, std::chars_format::general, 12);
    std::from_chars(text, end.ptr, converted);
    return converted;
}

std::optional<double> parse_length(std::string_view text, std::string_view drawing_unit) {
    const std::string lower = ascii_lower(trim(text));
    const std::string_view all = lower;
    std::optional<double> value;
    // A foot or inch mark means that the text is in inches, whatever the drawing's unit is: 6' is
    // read as 72 and becomes 1828.8 in a drawing in millimetres.
    if (all.find_first_of("'\"") != all.npos) {
        value = parse_number(all);
        if (value) *value = converted(*value, "in", drawing_unit);
    } else {
        std::string_view unit;
        // The first match counts, so "m" must come last. Otherwise "5mm" would be cut to "5m",
        // which is no number.
        for (const std::string_view suffix : {"mm", "cm", "km", "ft", "in", "m"}) {
            if (unit.empty() && all.ends_with(suffix)) unit = suffix;
        }
        value = parse_number(all.substr(0, all.size() - unit.size()));
        // A number without a unit is already in the drawing's unit and stays as it is.
        if (value && !unit.empty()) *value = converted(*value, unit, drawing_unit);
    }
    return value && std::isfinite(*value) ? value : std::nullopt;
}

std::optional<double> parse_number(std::string_view text) {
    text = trim(text);
    if (const auto number = quv::parse_number(text)) return number;
    // The minus applies to the whole length: -5'-6" is -66 inches. If it stayed with the feet, the
    // result would be -60 + 6 = -54.
    const bool negative = text.starts_with('-');
    if (negative) text = trim(text.substr(1));
    const std::optional<double> value = parse_feet_and_inches(text);
    return value && negative ? std::optional(-*value) : value;
}

std::optional<double> parse_inches(std::string_view text) {
    if (const auto number = quv::parse_number(text)) return number;
    // A space or a hyphen may separate the whole number from the fraction, so "6 1/2" and "6-1/2"
    // both give 6.5. What follows must be a fraction, so "6 5" is refused.
    const std::size_t gap = text.find_first_of(" -");
    if (gap == text.npos) return parse_fraction(text);
    const std::optional<double> whole = quv::parse_number(trim(text.substr(0, gap)));
    const std::optional<double> fraction = parse_fraction(text.substr(gap + 1));
    return whole && fraction ? std::optional(*whole + *fraction) : std::nullopt;
}

std::optional<double> parse_fraction(std::string_view text) {
    const std::size_t slash = text.find('/');
    if (slash == text.npos) return std::nullopt;
    const std::optional<double> numerator = quv::parse_number(trim(text.substr(0, slash)));
    const std::optional<double> denominator = quv::parse_number(trim(text.substr(slash + 1)));
    if (!numerator || !denominator || *denominator == 0) return std::nullopt;
    return *numerator / *denominator;
}

}  // namespace units
}  // namespace quv
