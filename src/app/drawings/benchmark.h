#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace quv {

/// Measures the main roads of the program without a window and prints a line for
/// each: a number makes a drawing of so many test objects, anything else names a
/// file. Returns the exit status of the process.
int run_benchmark(std::string_view value);

/// A whole text as a count: digits, maybe after one "+".
std::optional<std::uint64_t> parse_count(std::string_view text);

}  // namespace quv
