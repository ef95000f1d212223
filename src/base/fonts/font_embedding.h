#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "base/fonts/fonts.h"

// What a document needs that carries a font with it.
namespace quv::fonts {

/// The outlines: a TrueType file, or a bare CFF table.
struct FontProgram {
    std::string bytes;
    bool postscript = false;
};
/// Of large and variable fonts, and where there are syllables, it has only these characters, as
/// they are drawn.
FontProgram font_program(const Face& face, const std::set<char32_t>& characters);

/// In thousandths of an em.
struct FontMetrics {
    double left, bottom, right, top;  // a box around every glyph
    double ascender, descender, capital_height;
};
FontMetrics metrics(const Face& face);
double advance(const Face& face, char32_t character);

/// By which the font program finds a character's glyph.
std::uint32_t glyph_code(const Face& face, char32_t character);

}  // namespace quv::fonts
