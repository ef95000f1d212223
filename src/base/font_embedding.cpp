/*
 * Prepares a loaded face for embedding in a document: its outlines as bytes, its measures in
 * thousandths of an em, and the code of each glyph. font_program() prefers a bare CFF table, then
 * the unchanged file if it starts as TrueType, and otherwise builds a new file from the tables of
 * the one face. FreeType calls that load tables or look up codes run under the shared FreeType
 * lock.
 */
#include "base/font_embedding.h"

#include <algorithm>
#include <array>
#include <vector>

#include "base/font_face.h"
#include FT_CID_H
#include FT_TRUETYPE_TABLES_H
#include FT_TRUETYPE_TAGS_H

namespace quv::fonts {
namespace {

/// Empty when the face has no such table.
std::string table(FT_Face face, FT_ULong tag) {
    // With a size of 0, FreeType only reports the length of the table. The second call then fills
    // a buffer of exactly that length.
    FT_ULong size = 0;
    if (FT_Load_Sfnt_Table(face, tag, 0, nullptr, &size) != 0) return {};
    std::string bytes(size, '\0');
    FT_Load_Sfnt_Table(face, tag, 0, reinterpret_cast<FT_Byte*>(bytes.data()), &size);
    return bytes;
}

void append_big_endian(std::string& out, std::uint32_t value, int bytes) {
    while (bytes-- > 0) out += static_cast<char>(value >> (8 * bytes));
}

// Adds up big-endian 32-bit words and lets the sum wrap around. Bytes behind the last full word
// don't count, so the caller pads the table first.
std::uint32_t checksum(std::string_view padded_table) {
    std::uint32_t sum = 0, word = 0;
    for (std::size_t i = 0; i < padded_table.size(); ++i) {
        word = word << 8 | static_cast<unsigned char>(padded_table[i]);
        if (i % 4 == 3) sum += word;
    }
    return sum;
}

/// A file of its own for a face of a collection, with the tables that draw.
std::string single_face_file(FT_Face face) {
    // In ascending order of their tags, as the directory of a TrueType file requires. Tables that
    // the face lacks are skipped below.
    constexpr std::array tags = {TTAG_cvt,  TTAG_fpgm, TTAG_glyf, TTAG_head, TTAG_hhea,
                                 TTAG_hmtx, TTAG_loca, TTAG_maxp, TTAG_prep};
    std::vector<std::pair<FT_ULong, std::string>> tables;
    for (const FT_ULong tag : tags) {
        std::string bytes = table(face, tag);
        if (!bytes.empty()) tables.emplace_back(tag, std::move(bytes));
    }
    // Ends with the largest power of two that isn't above the number of tables. Nine tables give
    // power 8 and exponent 3, so the header holds 9, 128, 3 and 16.
    std::uint32_t power = 1, exponent = 0;
    for (; power * 2 <= tables.size(); power *= 2) ++exponent;

    std::string directory, content;
    append_big_endian(directory, 0x00010000, 4);
    const auto count = static_cast<std::uint32_t>(tables.size());
    for (const std::uint32_t value : {count, power * 16, exponent, (count - power) * 16}) {
        append_big_endian(directory, value, 2);
    }
    // Offsets count from the start of the file, so the header of 12 bytes and 16 bytes for each
    // table come first: 156 for nine tables.
    const std::size_t content_start = directory.size() + 16 * tables.size();
    for (auto& [tag, bytes] : tables) {
        const std::size_t size = bytes.size();
        // Zeros fill the table up to a multiple of four, so the next one starts aligned. The
        // directory still states the unpadded size.
        bytes.resize((size + 3) / 4 * 4);
        for (const std::size_t value : {std::size_t{tag}, std::size_t{checksum(bytes)},
                                        content_start + content.size(), size}) {
            append_big_endian(directory, static_cast<std::uint32_t>(value), 4);
        }
        content += bytes;
    }
    return directory + content;
}

}  // namespace

FontProgram font_program(const Face& face) {
    const std::lock_guard lock(freetype_mutex());
    std::string outlines = table(face.freetype(), TTAG_CFF);
    if (!outlines.empty()) return {std::move(outlines), true};
    constexpr std::string_view true_type("\0\1\0\0", 4);
    if (face.bytes().starts_with(true_type)) return {std::string(face.bytes())};
    return {single_face_file(face.freetype())};
}

FontMetrics metrics(const Face& face) {
    const FT_Face font = face.freetype();
    const auto thousandths = [&](double value) { return value * 1000 / face.units_per_em(); };
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(font, FT_SFNT_OS2));
    // `sCapHeight` exists from version 2 of the table on, and FreeType sets 0xFFFF when the font
    // has no such table. The ascender stands in then.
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
    // Must come before the lock, because entry() takes the FreeType lock itself when it loads a
    // new character.
    const FT_UInt number = face.entry(character).glyph.number;
    const std::lock_guard lock(freetype_mutex());
    FT_UInt code = 0;
    // The call fails for fonts that aren't CID-keyed. Their glyph number is the code.
    return FT_Get_CID_From_Glyph_Index(face.freetype(), number, &code) == 0 ? code : number;
}

}  // namespace quv::fonts
