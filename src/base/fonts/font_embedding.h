#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "base/fonts/fonts.h"

// What a PDF file needs to embed a font: its outlines, its measures and the codes of its glyphs.
namespace quv::fonts {

/// The outlines of a font: a TrueType file, or a bare CFF table if `postscript` is true.
struct FontProgram {
    std::string bytes;
    bool postscript = false;
};
/// Returns the font to embed for the given characters. A small font is embedded as a whole. A large
/// or variable font is replaced by a new font that has only the given characters. A small font is
/// also replaced if `characters` contains a syllable. A syllable is a number above those of all
/// Unicode characters, and stands for several characters that are drawn as one sign (syllables.h).
FontProgram font_program(const Face& face, const std::set<char32_t>& characters);

/// Measures of a font in thousandths of an em.
struct FontMetrics {
    double left, bottom, right, top;  // the bounding box of all glyphs together
    double ascender, descender, capital_height;
};
FontMetrics metrics(const Face& face);
double advance(const Face& face, char32_t character);

/// Returns the code by which a PDF file finds a character's glyph in the embedded font.
std::uint32_t glyph_code(const Face& face, char32_t character);

}  // namespace quv::fonts
