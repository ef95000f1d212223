#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "base/fonts.h"

namespace quv::fonts {

/// A font program that holds some letters alone, as the face draws them: a CFF table. `glyphs`
/// are the numbers in the face by the codes that find them in the program.
std::string drawn_font(const Face& face, const std::map<std::uint32_t, std::uint32_t>& glyphs);

}  // namespace quv::fonts
