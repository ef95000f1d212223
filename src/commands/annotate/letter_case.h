#pragma once

#include <string>
#include <string_view>

namespace quv::commands {

/// Converts a text to title case: the first letter of each word becomes a capital, and all other
/// letters become lower case.
std::string title_case(std::string_view text);

}  // namespace quv::commands
