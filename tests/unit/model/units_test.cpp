/*
 * Checks how lengths become text and how typed text becomes a length again, and how a UnitFormat
 * is read from settings. The first two tests run through tables of examples, while the third feeds
 * odd values to from_settings and sends a format through JSON and back.
 */
#include "model/units.h"

#include <gtest/gtest.h>

#include <limits>

#include "base/json.h"

namespace quv {
namespace {

using Style = UnitFormat::Style;

TEST(Units, FormatsLengths) {
    struct Case {
        Style style;
        std::string unit;
        double length;
        std::string shown;
        // Most cases leave out the last two values and so use two decimals and sixteenths.
        unsigned precision = 2;
        std::uint32_t denominator = 16;
    };
    constexpr double infinity = std::numeric_limits<double>::infinity();
    // Rounding comes before the split into feet and inches: 11.99 in is 191.84 sixteenths, rounded
    // to 192, which is 12 in and so 1'-0". Halves go away from zero: 3/32 in is 1.5 sixteenths and
    // becomes 2/16, shown as 1/8. What rounds to zero loses its minus sign, and infinite lengths
    // are shown as 0.
    const std::vector<Case> cases{
        {Style::Architectural, "in", 66.5, "5'-6 1/2\""},
        {Style::Architectural, "in", 0.5, "1/2\""},
        {Style::Architectural, "in", 12.5, "1'-0 1/2\""},
        {Style::Architectural, "in", 11.99, "1'-0\""},
        {Style::Architectural, "in", -0.01, "0\""},
        {Style::Architectural, "in", -18, "-1'-6\""},
        {Style::Architectural, "mm", 25.4, "1\""},
        {Style::Architectural, "in", 3.0 / 32, "1/8\""},
        {Style::Architectural, "mm", 25.4 * 3 / 32, "1/8\""},
        {Style::Architectural, "ft", -1.0 / 384, "-1/16\""},
        {Style::Architectural, "m", 10, "32'-9 11/16\""},
        {Style::Engineering, "in", 66.5, "5'-6.50\""},
        {Style::Engineering, "in", 11.999, "1'-0.00\""},
        {Style::Engineering, "in", 5, "5\"", 0},
        {Style::Fractional, "mm", 3.5, "3 1/2"},
        {Style::Fractional, "mm", 0.375, "3/8"},
        {Style::Fractional, "mm", -3, "-3"},
        {Style::Fractional, "mm", 2.49, "2 1/2", 2, 4},
        {Style::Fractional, "mm", 1e22, "10000000000000000000000"},
        {Style::Decimal, "mm", -0.004, "0.00"},
        {Style::Decimal, "mm", 0.125, "0.13"},
        {Style::Scientific, "mm", 1500, "1.50E+03"},
        {Style::Scientific, "mm", 0.00015, "1.500E-04", 3},
        {Style::Scientific, "mm", -1500, "-1.5E+03", 1},
        {Style::Scientific, "mm", -0.0, "0.00E+00"},
        {Style::Scientific, "mm", infinity, "0"},
        {Style::Engineering, "mm", -infinity, "0"},
    };
    for (const Case& c : cases) {
        // The precision within the format stays at 2. The one to be used is passed separately.
        const UnitFormat format{c.unit, 2, c.denominator, c.style};
        EXPECT_EQ(units::format_length(format, c.length, c.precision), c.shown) << c.length;
    }
}

TEST(Units, ReadsTypedLengths) {
    // Marks texts that must be refused.
    constexpr double none = std::numeric_limits<double>::quiet_NaN();
    // A number without a unit is in the unit of the drawing, the second column; other units are
    // converted, so 5 1/2" gives 5.5 * 25.4 = 139.7 mm. A leading minus applies to feet and inches
    // together: -5'6" is -(60 + 6). The hyphen in 5-1/2 only joins the whole number and the
    // fraction.
    const std::vector<std::tuple<std::string_view, std::string_view, double>> cases{
        {"10 MM", "mm", 10},        {"1in", "mm", 25.4},
        {"2'", "mm", 609.6},        {"5m", "mm", 5000},
        {"5 1/2", "mm", 5.5},       {"5 1/2\"", "mm", 139.7},
        {"mm", "mm", none},         {"1,5", "mm", none},
        {"inf", "mm", none},        {"10", "m", 10},
        {"10mm", "m", 0.01},        {"5'6\"", "in", 66},
        {"5'-6 1/2\"", "in", 66.5}, {"-1/2", "in", -0.5},
        {"5-1/2", "in", 5.5},       {"1/0", "in", none},
        {"", "mm", none},           {"0x10", "mm", none},
        {"-5'6\"", "in", -66},      {"5 6", "in", none},
        {"'", "in", none},          {"1'", "in", 12},
        {"1ft", "in", 12},          {"7ft", "ft", 7},
        {"3mm", "cm", 0.3},         {"3in", "ft", 0.25},
    };
    for (const auto& [text, unit, length] : cases) {
        const std::optional<double> read = units::parse_length(text, unit);
        // NaN is not equal to itself, so the refused cases need isnan() and are then compared as
        // 0.
        EXPECT_EQ(read.has_value(), !std::isnan(length)) << text;
        EXPECT_EQ(read.value_or(0), std::isnan(length) ? 0 : length) << text;
    }
}

TEST(Units, SettingsBearAnyValue) {
    const auto read = [](std::string_view settings) {
        return UnitFormat::from_settings(Props(json_parse(settings).get<JsonMap>()));
    };
    EXPECT_EQ(read("{}"), UnitFormat{});
    // Numbers out of range go to the nearest limit, 0 to 8 for the precision and 1 to 256 for the
    // denominator.
    EXPECT_EQ(read(R"({"prec": 12})").precision, 8U);
    EXPECT_EQ(read(R"({"prec": -3.5})").precision, 0U);
    EXPECT_EQ(read(R"({"units": {"denominator": 0}})").denominator, 1U);
    EXPECT_EQ(read(R"({"units": {"denominator": 1000}})").denominator, 256U);
    // Values of an unsuitable kind are no reason to fail: the result equals the default format.
    EXPECT_EQ(read(R"({"units": {"denominator": 2.5, "format": "Decimal"}})"), UnitFormat{});
    EXPECT_EQ(read(R"({"units": 3})"), UnitFormat{});

    const UnitFormat feet{"ft", 2, 8, Style::Engineering};
    Props settings;
    // from_settings looks for the format under this key.
    settings.set("units", feet.to_json());
    EXPECT_EQ(UnitFormat::from_settings(settings), feet);
}

}  // namespace
}  // namespace quv
