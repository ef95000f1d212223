/*
 * Runs typed lengths through `read` and `text` of ChosenLengths and checks both the number kept
 * and the text shown for it. A table of cases varies the style, the unit and whether the lengths
 * belong to paper. The number that `read` returns is what `text` then gets, so a case covers the
 * whole way from typing to display.
 */
#include "model/chosen_lengths.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

using Style = UnitFormat::Style;

TEST(ChosenLengths, AreShownAsTheyAreTyped) {
    const struct {
        Style style;
        const char* unit;
        bool on_paper;
        const char* typed;
        // On paper, an eighth of an inch is kept as 0.125 × 25.4 = 3.175, even if the unit is
        // feet.
        double kept;
        const char* shown;
    } cases[]{
        {Style::Architectural, "in", false, "3/32", 3.0 / 32, "3/32\""},
        {Style::Architectural, "in", false, "4 1/2\"", 4.5, "4 1/2\""},
        {Style::Architectural, "in", false, "0.1", 0.1, "0.10\""},
        {Style::Architectural, "in", true, "1/8\"", 3.175, "1/8\""},
        {Style::Architectural, "in", true, "1/8", 3.175, "1/8\""},
        {Style::Architectural, "ft", true, "1/8\"", 3.175, "1/8\""},
        {Style::Architectural, "ft", true, "1/8", 3.175, "1/8\""},
        {Style::Fractional, "ft", true, "1/8", 3.175, "1/8"},
        {Style::Fractional, "in", true, "1/8", 3.175, "1/8"},
        {Style::Engineering, "in", true, "0.125", 3.175, "0.125\""},
        {Style::Decimal, "in", true, "3.5", 3.5, "3.50"},
        {Style::Decimal, "in", true, "1/8\"", 3.175, "3.175"},
        {Style::Decimal, "m", false, "1'", 0.3048, "0.3048"},
        {Style::Decimal, "m", true, "2.5mm", 2.5, "2.50"},
    };
    for (const auto& c : cases) {
        ChosenLengths lengths{{.unit = c.unit, .format = c.style}};
        if (c.on_paper) lengths = lengths.on_paper();
        const auto kept = lengths.read(c.typed);
        ASSERT_TRUE(kept) << c.typed;
        EXPECT_NEAR(*kept, c.kept, 1e-12) << c.typed;
        EXPECT_EQ(lengths.text(*kept), c.shown) << c.typed;
    }
    // Text that isn't a length gives no value.
    EXPECT_FALSE(ChosenLengths().read("tall"));
}

}  // namespace
}  // namespace quv
