#pragma once

#include <string>
#include <string_view>

namespace quv::commands {

/// Returns a text in which the first letter of each word is a capital, and all others are small.
std::string title_case(std::string_view text);

}  // namespace quv::commands
