#pragma once

#include <string>
#include <string_view>

namespace quv::output {

/// Returns the data in zlib's compressed form, which PDF and PNG files use.
std::string deflated(std::string_view data);

}  // namespace quv::output
