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

/// Returns the characters that a PDF file contains for one character of a text: the character
/// itself, or two characters for an Arabic ligature of lam and alef.
///
/// A PDF file has its glyphs from left to right. When the user copies Arabic text, PDF viewers
/// reverse the order of all letters. If the ligature stood for both letters, "lam, alef" would
/// become "alef, lam". So the file has an empty glyph that stands for the alef, and behind it the
/// ligature, which stands for the lam. The viewer reverses "alef, lam" to "lam, alef", which is
/// right.
std::u32string written_characters(const fonts::Face& face, char32_t form);

/// Appends a number with four hexadecimal digits, such as "0A1F".
void append_hex4(std::string& out, std::uint32_t value);

}  // namespace quv::output
