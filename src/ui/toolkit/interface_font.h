#pragma once

#include <string_view>

namespace quv::ui {

/// The font file of the interface, part of the program.
std::string_view interface_font_file();

}  // namespace quv::ui
