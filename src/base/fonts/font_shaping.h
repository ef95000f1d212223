#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

struct hb_font_t;

namespace quv::fonts {

/// A glyph where it stands in a sign, in font units.
struct PlacedGlyph {
    std::uint32_t number;
    long x = 0, y = 0;
};
struct Sign {
    std::vector<PlacedGlyph> glyphs;  // none when the font lacks one of them
    double advance = 0;
};

/// Arranges the characters of syllables as the tables of a font say.
class Shaper {
  public:
    /// `index` is that of the face in the file, whose bytes outlive this.
    Shaper(std::string_view file, int index);
    Sign shape(std::u32string_view letters) const;

  private:
    std::unique_ptr<hb_font_t, void (*)(hb_font_t*)> font_;
};

}  // namespace quv::fonts
