/*
 * Checks both directions between typed text and stored numbers. Parsing takes a kind of property,
 * a text and the unit of the drawing, and either gives a value or refuses the text; a table of
 * cases covers both outcomes. Formatting is checked by the exact text for each kind. Angles are
 * typed and shown in degrees but held in radians.
 */
#include "app/properties/typed_values.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "model/point.h"

namespace quv {
namespace {

using Kind = Property::Kind;
// Marks a text that must be refused. NaN doesn't even equal itself, so the loop below asks
// `std::isnan` instead of comparing.
constexpr double nothing = std::numeric_limits<double>::quiet_NaN();

TEST(TypedValues, AreReadAsTheirKindIsWritten) {
    struct Case {
        Kind kind;
        std::string_view typed;
        double value;
        // Results are in this unit: "1m" gives 100 if it is "cm", and 5'6" gives 5 * 12 + 6 = 66
        // if it is "in".
        std::string_view unit = "mm";
    };
    const Case cases[]{
        {Kind::Length, " 12.5 ", 12.5},
        {Kind::Length, "3 cm", 30},
        {Kind::Length, "1m", 100, "cm"},
        {Kind::Length, "5'6\"", 66, "in"},
        {Kind::Length, "wide", nothing},
        {Kind::Length, "inf", nothing},
        {Kind::Length, "", nothing},
        {Kind::Angle, "45", pi / 4},
        {Kind::Angle, "45°", pi / 4},
        {Kind::Angle, "45 °", pi / 4},
        {Kind::Angle, "45 mm", nothing},
        {Kind::Area, "12.5 sq", 12.5},
        {Kind::Area, "1 cm²", 100},
        {Kind::Area, "1cm^2", 100},
        {Kind::Area, "1 m2", 1e6},
        {Kind::Area, "12 MM", 12},
        {Kind::Area, "12", 12},  // the digit 2 at the end doesn't mean "square", as in "m2"
        {Kind::Area, "2 m²", 2, "m"},
        {Kind::Area, "mm²", nothing},
        {Kind::Number, "-1e3", -1000},
        {Kind::Number, "1,000", nothing},
        {Kind::Number, "NaN", nothing},
        {Kind::Transparency, "ByLAYER", -1},
        {Kind::Transparency, "50%", 50},
        {Kind::Transparency, "50 %", nothing},
        {Kind::Transparency, "95", nothing},
    };
    for (const Case& c : cases) {
        UnitFormat units;
        units.unit = c.unit;
        const auto value = properties::parse(c.kind, c.typed, units);
        EXPECT_EQ(value.has_value(), !std::isnan(c.value)) << c.typed;
        if (value) {
            EXPECT_NEAR(*value, c.value, 1e-9 * std::abs(c.value)) << c.typed;
        }
    }
}

TEST(TypedValues, ShowAtLeastTwoDecimals) {
    const auto shown = [](Kind kind, double value, unsigned precision) {
        UnitFormat units;
        units.precision = precision;
        return properties::format(kind, value, units);
    };
    // A value that rounds to zero must not keep its minus sign.
    EXPECT_EQ(shown(Kind::Length, -0.0001, 0), "0.00");
    // The precision is 8, but an angle gets six decimals here.
    EXPECT_EQ(shown(Kind::Angle, pi / 4, 8), "45.000000°");
    EXPECT_EQ(shown(Kind::Area, 2.5, 3), "2.500");
    EXPECT_EQ(shown(Kind::Number, 1, 0), "1.0000");
    EXPECT_EQ(shown(Kind::Transparency, -1, 2), "ByLayer");
}

}  // namespace
}  // namespace quv
