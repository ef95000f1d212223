/*
 * Checks how numbers are read from text and written to it: the shortest form, the JSON form, fixed
 * decimals, grouped thousands and conversion to narrower types. The tables fix single results at
 * the limits of each format. A run over random values then ties the writers to the reader, since
 * whatever they write has to be read back as the same value.
 */
#include "base/numbers.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>

namespace quv {
namespace {

TEST(Numbers, ReadsDecimalNumbersAndNothingElse) {
    // An empty optional means that the text is refused. A number too small for a double becomes 0,
    // as 1e-400 does, but one too large, such as 1e400, is refused.
    const std::pair<const char*, std::optional<double>> cases[] = {
        {"0", 0.0},
        {"+1.5", 1.5},
        {"-2e3", -2000.0},
        {".5", 0.5},
        {"5.", 5.0},
        {"1E-2", 0.01},
        {"1e-400", 0.0},
        {"-0.0", -0.0},
        {"1e400", {}},
        {"-1e400", {}},
        {"", {}},
        {"+", {}},
        {"-", {}},
        {".", {}},
        {"+-1", {}},
        {"--1", {}},
        {"-+1", {}},
        {" 1", {}},
        {"1 ", {}},
        {"1,5", {}},
        {"1e", {}},
        {"0x10", {}},
        {"inf", {}},
        {"-inf", {}},
        {"nan", {}},
        {"infinity", {}},
        {"+nan", {}},
        {"1.2.3", {}},
        {"0.1", 0.1},
        {"123456789012345678901234567890", 123456789012345678901234567890.0},
        {"4.9e-324", 5e-324},
        {"0.000000000000000000000000000000000000000000000001", 1e-48},
    };
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(parse_number(text), expected) << '"' << text << '"';
    }
}

TEST(Numbers, WritesTheShortestFormThatReadsBack) {
    struct Case {
        double value;
        const char* plain;
        const char* json;
    };
    // The JSON form marks whole numbers with ".0" and changes to an exponent for very large and
    // very small values: 1e15 is still written out, 1e16 is not. JSON has no infinity or NaN, so
    // these become null.
    const Case cases[] = {
        {0.0, "0", "0.0"},
        {-0.0, "-0", "-0.0"},
        {2.0, "2", "2.0"},
        {-17.25, "-17.25", "-17.25"},
        {0.1 + 0.2, "0.30000000000000004", "0.30000000000000004"},
        {1e-7, "0.0000001", "1e-7"},
        {1.5e-7, "0.00000015", "1.5e-7"},
        {0.00012, "0.00012", "0.00012"},
        {1e15, "1000000000000000", "1000000000000000.0"},
        {1e16, "10000000000000000", "1e16"},
        {1e23, "100000000000000000000000", "1e23"},
        {-1.25e21, "-1250000000000000000000", "-1.25e21"},
        {HUGE_VAL, "inf", "null"},
        {-HUGE_VAL, "-inf", "null"},
        {NAN, "nan", "null"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(format_shortest(c.value), c.plain);
        std::string json;
        append_json_number(json, c.value);
        EXPECT_EQ(json, c.json);
    }
    // The sum is computed in single precision. Written as a double, it would need many more digits
    // to read back.
    EXPECT_EQ(format_shortest_single(2 + 2.4f * 0.55f), "3.3200002");
    EXPECT_EQ(format_shortest_single(12.0f), "12");
}

TEST(Numbers, EveryFiniteValueReadsBackFromBothForms) {
    std::mt19937_64 random(7);
    for (int i = 0; i < 200000; ++i) {
        // Random bits reach all magnitudes, while random numbers from a range would hardly ever be
        // tiny. The fixed seed makes a failure repeatable.
        const std::uint64_t bits = random();
        double value;
        std::memcpy(&value, &bits, sizeof value);
        if (!std::isfinite(value)) continue;
        std::string json;
        append_json_number(json, value);
        ASSERT_EQ(parse_number(format_shortest(value)), value) << json;
        ASSERT_EQ(parse_number(json), value) << json;
    }
}

TEST(Numbers, WritesFixedDecimalsWithoutANegativeZero) {
    EXPECT_EQ(format_fixed_decimals(12.5, 0), "13");
    EXPECT_EQ(format_fixed_decimals(-2.5, 0), "-3");
    // The double nearest to 2.675 lies slightly below it, yet the result has to be rounded up as a
    // reader expects. The next two lines bound this tolerance: the error left by subtracting 100
    // is forgiven, but 2.674999 is rounded down.
    EXPECT_EQ(format_fixed_decimals(2.675, 2), "2.68");
    EXPECT_EQ(format_fixed_decimals(102.675 - 100, 2), "2.68");
    EXPECT_EQ(format_fixed_decimals(2.674999, 2), "2.67");
    // Near 32 million, neighbouring doubles are about 4e-9 apart, so the difference is only
    // roughly 6.495.
    EXPECT_EQ(format_fixed_decimals((32'450'000 + 33.218) - (32'450'000 + 26.723), 2), "6.50");
    EXPECT_EQ(format_fixed_decimals(999.95, 1), "1000.0");
    EXPECT_EQ(format_fixed_decimals(0.5, 0), "1");
    EXPECT_EQ(format_fixed_decimals(0.05, 0), "0");
    EXPECT_EQ(format_fixed_decimals(0.0625, 5), "0.06250");
    EXPECT_EQ(format_fixed_decimals(-0.004, 2), "0.00");
    EXPECT_EQ(format_fixed_decimals(-0.0, 0), "0");
    EXPECT_EQ(format_fixed_decimals(-0.005001, 2), "-0.01");
    EXPECT_EQ(format_fixed_decimals(1e22, 1), "10000000000000000000000.0");
    // 309 digits before the point, 8 after it, the point and the sign make 319.
    EXPECT_EQ(format_fixed_decimals(-1.7976931348623157e308, 8).size(), 319u);
}

TEST(Numbers, GroupsThousandsAndSaturates) {
    EXPECT_EQ(fmt_thousands(0), "0");
    EXPECT_EQ(fmt_thousands(999), "999");
    EXPECT_EQ(fmt_thousands(1000), "1,000");
    EXPECT_EQ(fmt_thousands(18446744073709551615u), "18,446,744,073,709,551,615");
    EXPECT_EQ(saturate<int>(-2.9), -2);
    EXPECT_EQ(saturate<std::uint8_t>(-1), 0);
    EXPECT_EQ(saturate<std::int64_t>(1e300), std::numeric_limits<std::int64_t>::max());
    EXPECT_EQ(saturate<unsigned>(NAN), 0u);
}

}  // namespace
}  // namespace quv
