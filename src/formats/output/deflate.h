#pragma once

#include <string>
#include <string_view>

namespace quv::output {

/// Packed as PDF and PNG files want it.
std::string deflated(std::string_view data);

}  // namespace quv::output
