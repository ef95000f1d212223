#pragma once

#include <string>
#include <string_view>

namespace quv::text {

/// Ø, ° and ± are on few keyboards, so people write %%c, %%d and %%p, in DXF files as well.
std::string with_signs(std::string_view text);

}  // namespace quv::text
