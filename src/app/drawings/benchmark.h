#pragma once

#include <string_view>

namespace quv {

/// Measures the main roads of the program without a window and prints a line for
/// each: a number makes a drawing of so many test objects, anything else names a
/// file. Returns the exit status of the process.
int run_benchmark(std::string_view value);

}  // namespace quv
