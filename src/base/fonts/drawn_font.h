#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "base/fonts/fonts.h"

namespace quv::fonts {

/// Builds a small font for a PDF file: it has only the given characters, as the face draws them.
/// `letters` maps the number by which the PDF file names a glyph to its character. The result is a
/// CFF table.
std::string drawn_font(const Face& face, const std::map<std::uint32_t, char32_t>& letters);

}  // namespace quv::fonts
