#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace quv {

class App;

/// The calculator window. It keeps its input while it is closed.
struct Calculator {
    bool open = false;
    bool appears = false;  // just opened: the next frame gives its field the focus
    std::string expression;
};

namespace calculator {

void open(App& app);
/// Evaluates an expression of numbers, + - * / and parentheses: "2*(3+4)" gives 14.
Result<double> value_of(std::string_view expression);
/// Puts the value into the input of the command line, and closes the calculator.
void use_in_command_line(App& app, std::string_view value);

}  // namespace calculator
}  // namespace quv
