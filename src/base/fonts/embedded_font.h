#pragma once

#include <string_view>

namespace quv::fonts {

/// Returns the font file of "DejaVu Sans", which the build puts into the program.
std::string_view embedded_font();

}  // namespace quv::fonts
