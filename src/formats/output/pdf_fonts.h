#pragma once

#include <set>

#include "base/fonts.h"
#include "formats/output/pdf_file.h"

namespace quv::output {

/// Adds a font as a whole, with a map from its glyphs back to characters, so that
/// texts can be searched and copied. Gives the number of the font object.
std::size_t embed_font(PdfFile& file, const fonts::Face& face,
                       const std::set<char32_t>& characters);

/// "0A1F"
void append_hex4(std::string& out, std::uint32_t value);

}  // namespace quv::output
