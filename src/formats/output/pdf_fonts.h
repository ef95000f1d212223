#pragma once

#include <set>

#include "base/fonts/fonts.h"
#include "formats/output/pdf_file.h"

namespace quv::output {

/// Adds a font as a whole, with a map from its glyphs back to characters, so that
/// texts can be searched and copied. Gives the number of the font object.
std::size_t embed_font(PdfFile& file, const fonts::Face& face,
                       const std::set<char32_t>& characters);

/// What stands in the file for a form of a letter. Readers turn Arabic words round sign by sign,
/// which would swap the two letters of which one may consist: an empty sign stands for the second.
std::u32string signs_of(const fonts::Face& face, char32_t form);

/// "0A1F"
void append_hex4(std::string& out, std::uint32_t value);

}  // namespace quv::output
