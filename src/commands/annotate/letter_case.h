#pragma once

#include <string>
#include <string_view>

namespace quv::commands {

/// Every word begins with a capital letter, and has no other.
std::string title_case(std::string_view text);

}  // namespace quv::commands
