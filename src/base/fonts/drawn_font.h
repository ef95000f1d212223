#pragma once

#include <cstdint>
#include <map>
#include <string>

#include "base/fonts/fonts.h"

namespace quv::fonts {

/// Builds a small font for a PDF file, with only the given characters and their outlines in `face`.
/// The keys of `letters` are the codes of the glyphs in the PDF file. The result is a CFF table.
std::string drawn_font(const Face& face, const std::map<std::uint32_t, char32_t>& letters);

}  // namespace quv::fonts
