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

/// FreeType is used by one thread at a time; what it gives is kept.
std::mutex& freetype_mutex();

class Face {
  public:
    /// `bytes` stay valid as long as the face; null when they are no font with
    /// TrueType or PostScript outlines, which every output can carry.
    static FacePtr open(std::string_view bytes, int index, std::string_view family);

    std::string_view bytes() const { return bytes_; }
    int index() const { return index_; }
    const std::string& family() const { return family_; }
    /// To be used under the mutex.
    FT_Face freetype() const { return face_; }
    double units_per_em() const { return face_->units_per_EM; }
    /// In font units, like the advances.
    double capital_height() const { return capital_height_; }

    /// One character: its outline, and its advance in font units.
    struct Entry {
        Glyph glyph;
        double advance = 0;
    };
    const Entry& entry(char32_t character) const;
    /// Itself.
    bool has(char32_t character) const;
    /// The glyphs of a character or a syllable; none when the face lacks one. To be used under
    /// the mutex, like `freetype`.
    Sign sign_of(char32_t character) const;

    double width(std::string_view line, double height) const;

  private:
    static constexpr std::size_t page_size = 256;
    using Page = std::array<std::atomic<const Entry*>, page_size>;

    Face(std::string_view bytes, int index, std::string_view family, FT_Face face);
    const Entry& add(char32_t character) const;
    const Entry* make(char32_t character) const;
    Entry* load(char32_t character) const;
    Entry* borrow(char32_t character, const FacePtr& lender) const;
    Entry load_sign(const Sign& sign) const;
    Entry load_glyph(FT_UInt number) const;
    Entry missing(char32_t character) const;

    std::string_view bytes_;
    int index_;
    std::string family_;
    FT_Face face_;
    double capital_height_;
    mutable std::optional<Shaper> shaper_;  // as soon as there is a syllable
    /// Filled once for each character and read without a lock.
    mutable std::array<std::atomic<Page*>, (last_syllable + 1) / page_size> pages_{};
};

}  // namespace quv::fonts
