/*
 * Evaluates the calculator's expressions and hands a value over to the command line. `sum`,
 * `product` and `factor` call one another in order of precedence, and each takes its text from the
 * front of `rest_`. A failure isn't passed up as such: `fail` notes the reason and returns 0, and
 * `read` turns the reason into a `Failure` at the end.
 */
#include "app/dialogs/calculator.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "app/app.h"
#include "app/input/command_line.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv {
namespace {

/// Evaluates an expression by recursive descent: a sum consists of products, and a product of
/// factors. After a failure, `rest_` is empty, so every loop ends.
class Reader {
  public:
    explicit Reader(std::string_view text) : rest_(text) {}

    Result<double> read() {
        const double value = sum();
        skip_blanks();
        // A complete sum can leave text behind, as in "2 3" or "2)".
        if (!rest_.empty()) fail("Unexpected character");
        // Catches numbers that are too large, and also overflow in the calculation, such as
        // 1e308*10.
        if (why_not_.empty() && !std::isfinite(value))
            fail("Result is outside the supported range");
        if (!why_not_.empty()) return Failure{std::string(why_not_)};
        return value;
    }

  private:
    // Works from left to right, so "8-3-2" gives 5 and then 3.
    double sum() {
        double value = product();
        while (true) {
            if (takes('+')) {
                value += product();
            } else if (takes('-')) {
                value -= product();
            } else {
                return value;
            }
        }
    }

    double product() {
        double value = factor();
        while (true) {
            if (takes('*')) {
                value *= factor();
            } else if (takes('/')) {
                const double divisor = factor();
                // A divisor that couldn't be read is 0 too. In "1/x" the reason stays "Enter a
                // number or expression", because `fail` keeps the first one.
                value = divisor == 0 ? fail("Cannot divide by zero") : value / divisor;
            } else {
                return value;
            }
        }
    }

    double factor() {
        constexpr int deepest = 64;
        // Limits the recursion, and so the use of the call stack. Signs count as levels just as
        // parentheses do: "--5" reaches depth 3. The count isn't lowered on failure, since reading
        // is over then.
        if (++depth_ > deepest) return fail("Expression is nested too deeply");
        double value = 0;
        if (takes('+')) {
            value = factor();
        } else if (takes('-')) {
            // A sign applies to the next factor only, so "-2*3" is (-2)*3, and "2*-3" is accepted
            // as well.
            value = -factor();
        } else if (takes('(')) {
            value = sum();
            if (!takes(')')) fail("Missing closing parenthesis");
        } else {
            value = number();
        }
        --depth_;
        return value;
    }

    // Accepts "5.", ".5" and "1.5e-3", but not ".", "1.2.3" or "2e". Blanks before the number have
    // already been skipped by `takes` in `factor`.
    double number() {
        const std::string_view text = rest_;
        const std::string_view digits = take_while([](char c) { return is_digit(c) || c == '.'; });
        bool is_whole =
            std::ranges::any_of(digits, is_digit) && std::ranges::count(digits, '.') < 2;
        if (rest_.starts_with('e') || rest_.starts_with('E')) {
            rest_.remove_prefix(1);
            if (rest_.starts_with('+') || rest_.starts_with('-')) rest_.remove_prefix(1);
            is_whole &= !take_while(is_digit).empty();
        }
        if (!is_whole) return fail("Enter a number or expression");
        // The text has the form of a number. If it can't be read, the number is too large.
        return parse_number(text.substr(0, text.size() - rest_.size()))
            .value_or(std::numeric_limits<double>::infinity());
    }

    template <class Test>
    std::string_view take_while(Test belongs) {
        const auto end = std::ranges::find_if_not(rest_, belongs);
        const std::string_view taken =
            rest_.substr(0, static_cast<std::size_t>(end - rest_.begin()));
        rest_.remove_prefix(taken.size());
        return taken;
    }
    void skip_blanks() {
        const std::size_t first = rest_.find_first_not_of(" \t\n\f\r");
        // If only blanks are left, `first` is npos, and the minimum removes the whole rest.
        rest_.remove_prefix(std::min(first, rest_.size()));
    }
    bool takes(char sign) {
        skip_blanks();
        if (!rest_.starts_with(sign)) return false;
        rest_.remove_prefix(1);
        return true;
    }
    double fail(std::string_view why) {
        if (why_not_.empty()) why_not_ = why;
        rest_ = {};
        return 0;
    }

    std::string_view rest_, why_not_;
    int depth_ = 0;
};

}  // namespace

void calculator::open(App& app) {
    app.calculator->open = true;
    app.calculator->appears = true;
}

Result<double> calculator::value_of(std::string_view expression) {
    constexpr std::size_t longest = 1024;
    // Checked before any reading, so the work for one expression is bounded.
    if (expression.size() > longest) return Failure{"Expression is too long"};
    return Reader(expression).read();
}

void calculator::use_in_command_line(App& app, std::string_view value) {
    app.command_line->clear();
    app.command_line->input = value;
    app.calculator->open = false;
}

}  // namespace quv
