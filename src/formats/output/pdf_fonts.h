#pragma once

#include <set>

#include "base/fonts/fonts.h"
#include "formats/output/pdf_file.h"

namespace quv::output {

/// Adds a font to a PDF file. Also adds a map from its glyphs back to characters, by which PDF
/// viewers search and copy texts. `characters` are all characters that the texts use. Returns the
/// number of the font object.
std::size_t embed_font(PdfFile& file, const fonts::Face& face,
                       const std::set<char32_t>& characters);

/// Returns the characters that a PDF file contains for one character of a text. Usually this is the
/// character itself. For an Arabic ligature of lam and alef, the result is an invisible placeholder
/// and the ligature. When the user copies the text, the placeholder gives the alef, and the
/// ligature gives the lam.
///
/// The placeholder comes first, because PDF viewers reverse the order of Arabic letters when they
/// copy them.
std::u32string written_characters(const fonts::Face& face, char32_t form);

/// Appends a number with four hexadecimal digits, such as "0A1F".
void append_hex4(std::string& out, std::uint32_t value);

}  // namespace quv::output
