#pragma once

#include <array>
#include <atomic>
#include <mutex>
#include <optional>
#include <string_view>

#include <ft2build.h>
#include FT_FREETYPE_H

#include "base/fonts/font_shaping.h"
#include "base/fonts/fonts.h"
#include "base/fonts/syllables.h"

namespace quv::fonts {

/// The mutex for calls of FreeType, which only one thread at a time may use.
std::mutex& freetype_mutex();

/// One font, with the glyphs of all characters that were used so far.
class Face {
  public:
    /// Opens a font from the content of its file, which must stay in memory as long as the face.
    /// `index` selects one of several fonts in the file. Returns null if the font has no TrueType
    /// or PostScript outlines, as PDF files can embed only these.
    static FacePtr open(std::string_view bytes, int index, std::string_view family);

    std::string_view bytes() const { return bytes_; }
    int index() const { return index_; }
    const std::string& family() const { return family_; }
    /// FreeType's own object for the font. `freetype_mutex` must be locked for calls that use it.
    FT_Face freetype() const { return face_; }
    double units_per_em() const { return face_->units_per_EM; }
    /// The height of capital letters in font units.
    double capital_height() const { return capital_height_; }

    /// What the face shows for a character: its outline, and its advance width in font units.
    struct Entry {
        Glyph glyph;
        double advance = 0;
    };
    const Entry& entry(char32_t character) const;
    /// Whether the face itself has the character, rather than taking it from another face.
    bool has(char32_t character) const;
    /// Returns the glyphs that the face has for a character or a syllable (a group of characters
    /// that is drawn as one sign). Returns no glyphs at all if the face lacks any of the needed
    /// ones. `freetype_mutex` must be locked.
    ShapedGlyphs glyphs_of(char32_t character) const;

    double width(std::string_view line, double height) const;

  private:
    static constexpr std::size_t page_size = 256;
    using Page = std::array<std::atomic<const Entry*>, page_size>;

    Face(std::string_view bytes, int index, std::string_view family, FT_Face face);
    const Entry& add(char32_t character) const;
    const Entry* make(char32_t character) const;
    Entry* load(char32_t character) const;
    Entry* borrow(char32_t character, const FacePtr& lender) const;
    Entry load_shaped(const ShapedGlyphs& shaped) const;
    Entry load_glyph(FT_UInt number) const;
    Entry missing(char32_t character) const;

    std::string_view bytes_;
    int index_;
    std::string family_;
    FT_Face face_;
    double capital_height_;
    mutable std::optional<Shaper> shaper_;  // made when it is first needed
    /// The entries of the characters that were used so far, in pages of 256. An entry is added
    /// once, under a lock, and never changes. So reading needs no lock.
    mutable std::array<std::atomic<Page*>, (last_syllable + 1) / page_size> pages_{};
};

}  // namespace quv::fonts
