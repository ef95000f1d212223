#include "base/fonts/font_embedding.h"

#include <algorithm>
#include <map>
#include <optional>

#include "base/fonts/drawn_font.h"
#include "base/fonts/font_face.h"
#include FT_CID_H
#include FT_MULTIPLE_MASTERS_H
#include FT_TRUETYPE_TABLES_H
#include FT_TRUETYPE_TAGS_H

namespace quv::fonts {
namespace {

/// Returns a table of a font file, or an empty text if the file lacks it.
std::string table(FT_Face face, FT_ULong tag) {
    FT_ULong size = 0;
    if (FT_Load_Sfnt_Table(face, tag, 0, nullptr, &size) != 0) return {};
    std::string bytes(size, '\0');
    FT_Load_Sfnt_Table(face, tag, 0, reinterpret_cast<FT_Byte*>(bytes.data()), &size);
    return bytes;
}

/// Returns an unchanged font for embedding. Returns nothing if the font is variable, larger than 2
/// MB, or a TrueType font in a file with several fonts.
std::optional<FontProgram> whole_font(const Face& face) {
    constexpr std::size_t largest = 2'000'000;
    constexpr std::string_view true_type("\0\1\0\0", 4);
    const std::lock_guard lock(freetype_mutex());
    if (FT_HAS_MULTIPLE_MASTERS(face.freetype())) return {};
    FontProgram program{table(face.freetype(), TTAG_CFF), true};
    if (program.bytes.empty() && face.bytes().starts_with(true_type))
        program = {std::string(face.bytes()), false};
    if (program.bytes.empty() || program.bytes.size() > largest) return {};
    return program;
}

}  // namespace

FontProgram font_program(const Face& face, const std::set<char32_t>& characters) {
    if (std::ranges::none_of(characters, is_syllable)) {
        if (std::optional<FontProgram> whole = whole_font(face)) return std::move(*whole);
    }
    std::map<std::uint32_t, char32_t> letters;
    for (const char32_t character : characters)
        letters.emplace(glyph_code(face, character), character);
    return {drawn_font(face, letters), true};
}

FontMetrics metrics(const Face& face) {
    const FT_Face font = face.freetype();
    const auto thousandths = [&](double value) { return value * 1000 / face.units_per_em(); };
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(font, FT_SFNT_OS2));
    const bool states_capitals = os2 && os2->version >= 2 && os2->version != 0xFFFF;
    return {thousandths(static_cast<double>(font->bbox.xMin)),
            thousandths(static_cast<double>(font->bbox.yMin)),
            thousandths(static_cast<double>(font->bbox.xMax)),
            thousandths(static_cast<double>(font->bbox.yMax)),
            thousandths(font->ascender),
            thousandths(font->descender),
            thousandths(states_capitals ? os2->sCapHeight : font->ascender)};
}

double advance(const Face& face, char32_t character) {
    return face.entry(character).advance * 1000 / face.units_per_em();
}

std::uint32_t glyph_code(const Face& face, char32_t character) {
    const FT_UInt number = face.entry(character).glyph.number;
    // In an embedded font, a syllable (a group of characters that is drawn as one sign) is a single
    // glyph. The original font has no code for this glyph. So syllables get the codes from 0xFFFF
    // downwards, because the font's own glyphs have the low codes.
    if (is_syllable(character) && number != 0) return 0xFFFF - (character - first_syllable);
    const std::lock_guard lock(freetype_mutex());
    FT_UInt code = 0;
    return FT_Get_CID_From_Glyph_Index(face.freetype(), number, &code) == 0 ? code : number;
}

}  // namespace quv::fonts
