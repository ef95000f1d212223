#pragma once

#include <string_view>

namespace quv::ui {

/// Returns the font file of the interface, which is part of the program.
std::string_view interface_font_file();

}  // namespace quv::ui
