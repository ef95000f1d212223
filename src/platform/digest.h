#pragma once

#include <string>
#include <string_view>

namespace quv::platform {

/// The SHA-256 digest of a content, as 64 lower-case hexadecimal digits.
std::string sha256(std::string_view content);

}  // namespace quv::platform
