#pragma once

#include <string>
#include <string_view>

#include "base/result.h"

namespace quv {

class App;

/// The small window in which one calculates. What was typed stays for the next time.
struct Calculator {
    bool open = false;
    bool appears = false;  // nothing has been shown yet
    std::string expression;
};

namespace calculator {

void open(App& app);
/// Numbers with + - * / and parentheses: "2*(3+4)" is 14.
Result<double> value_of(std::string_view expression);
/// The value goes on as if it had been typed in the command line.
void use_in_command_line(App& app, std::string_view value);

}  // namespace calculator
}  // namespace quv
