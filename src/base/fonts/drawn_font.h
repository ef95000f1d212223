#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "base/fonts/fonts.h"

namespace quv::fonts {

/// A font program that holds some letters alone, as the face draws them: a CFF table. They
/// are given by the codes that find them in the program.
std::string drawn_font(const Face& face, const std::map<std::uint32_t, char32_t>& letters);

}  // namespace quv::fonts
