#pragma once

#include <string_view>

namespace quv {

/// Measures how long it takes to load, display, edit, search and save a drawing, and prints the
/// times. Opens no window. `value` is a number of test objects, or else the path of a file. Returns
/// the exit status of the process.
int run_benchmark(std::string_view value);

}  // namespace quv
