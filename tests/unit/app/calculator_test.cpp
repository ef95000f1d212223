/*
 * Checks the arithmetic and the error messages of the calculator with one table of expressions.
 * Each expression is evaluated on its own, and its outcome is compared as text.
 */
#include "app/dialogs/calculator.h"

#include <gtest/gtest.h>

#include "base/numbers.h"

namespace quv {
namespace {

// A failure gives its reason in place of the number, so one column of expected texts serves both.
// Rounding errors stay visible: 0.1+0.2 gives 0.30000000000000004.
std::string answer(std::string_view expression) {
    const Result<double> value = calculator::value_of(expression);
    return value ? format_shortest(*value) : value.reason();
}
std::string repeated(std::size_t count, char sign) { return std::string(count, sign); }

TEST(Calculator, CountsOrSaysWhyNot) {
    const std::string no_number = "Enter a number or expression",
                      unexpected = "Unexpected character", by_zero = "Cannot divide by zero",
                      open = "Missing closing parenthesis",
                      range = "Result is outside the supported range",
                      deep = "Expression is nested too deeply", too_long = "Expression is too long";
    // An intermediate value may overflow, but not the result: 1e308*10 is out of range, while
    // 1/(1e308*10) is 0. In "(1/(2-2)", the division by zero is reported, not the missing
    // parenthesis. The last cases test both sides of each limit: 63 parentheses or signs pass and
    // 64 fail, and 1024 characters (1023 spaces and a digit) pass and 1025 fail.
    const std::pair<std::string, std::string> cases[] = {
        {"2*3+4", "10"},
        {"2+3*4", "14"},
        {" ( 2 + 3 )\t* 4 ", "20"},
        {"10-2-3", "5"},
        {"8/2/2", "2"},
        {"2*-3", "-6"},
        {"--2", "2"},
        {".5+5.", "5.5"},
        {"1e3", "1000"},
        {"1e-7", "0.0000001"},
        {"0.1+0.2", "0.30000000000000004"},
        {"1/(1e308*10)", "0"},
        {"", no_number},
        {"  ", no_number},
        {"2+", no_number},
        {"1.5.2", no_number},
        {"1e", no_number},
        {"e3", no_number},
        {".", no_number},
        {"(2", open},
        {"2)", unexpected},
        {"2 3", unexpected},
        {"2(3)", unexpected},
        {"1,5", unexpected},
        {"2^3", unexpected},
        {"1/0", by_zero},
        {"1/-0", by_zero},
        {"(1/(2-2)", by_zero},
        {"1e400", range},
        {"1e308*10", range},
        {repeated(63, '(') + "7" + repeated(63, ')'), "7"},
        {repeated(64, '(') + "7" + repeated(64, ')'), deep},
        {repeated(63, '-') + "7", "-7"},
        {repeated(64, '-') + "7", deep},
        {repeated(1023, ' ') + "7", "7"},
        {repeated(1024, ' ') + "7", too_long},
    };
    for (const auto& [expression, expected] : cases) {
        EXPECT_EQ(answer(expression), expected) << expression;
    }
}

}  // namespace
}  // namespace quv
