#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

struct hb_font_t;

namespace quv::fonts {

/// One of the glyphs that together draw a character or a syllable. `x` and `y` are its distances
/// from the start of this character or syllable, in font units.
struct PlacedGlyph {
    std::uint32_t number;
    long x = 0, y = 0;
};
/// The glyphs that a font draws for a character or a syllable (syllables.h).
struct ShapedGlyphs {
    std::vector<PlacedGlyph> glyphs;  // empty if the font lacks a needed glyph
    double advance = 0;
};

/// Finds the glyphs of a syllable in the tables of a font, and the positions of these glyphs.
class Shaper {
  public:
    /// `file` is the content of a font file and must outlive the shaper. `index` selects one of the
    /// fonts in the file.
    Shaper(std::string_view file, int index);
    ShapedGlyphs shape(std::u32string_view letters) const;

  private:
    std::unique_ptr<hb_font_t, void (*)(hb_font_t*)> font_;
};

}  // namespace quv::fonts
