#pragma once

#include <cstdint>
#include <string>

#include "base/fonts.h"

// What a document needs that carries a font with it.
namespace quv::fonts {

/// The outlines: a TrueType file with this one face, or a bare CFF table.
struct FontProgram {
    std::string bytes;
    bool postscript = false;
};
FontProgram font_program(const Face& face);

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
