#include "formats/output/pdf_fonts.h"

#include <cmath>
#include <map>

#include "base/fonts/font_embedding.h"
#include "base/fonts/text_order.h"
#include "base/numbers.h"

namespace quv::output {
namespace {

/// The glyphs that the texts show. The key is the number of a glyph in the font, and the value is
/// the first character that has this glyph.
using Glyphs = std::map<std::uint32_t, char32_t>;

/// The forms of the Arabic letter alef that make a ligature, a single glyph, with the letter lam
/// before them.
constexpr std::u32string_view ligature_alefs = U"\u0622\u0623\u0625\u0627";
// The first of four placeholder characters, one for each alef in `ligature_alefs`. In a PDF file, a
// placeholder is an invisible glyph beside a ligature of the Arabic letters lam and alef. When the
// user copies the text, the ligature gives the lam, and the placeholder gives the alef.
constexpr char32_t first_placeholder = 0x2061;

/// Returns the letters that the user gets when he copies the glyph of the character `sign` in a PDF
/// viewer. These are several letters if the glyph is a ligature.
std::u32string meaning_of(const fonts::Face& face, char32_t sign) {
    const char32_t number = sign - first_placeholder;
    if (number < ligature_alefs.size()) return {ligature_alefs[number]};
    const std::u32string letters = letters_of(sign);
    return written_characters(face, sign).size() > 1 ? letters.substr(0, 1) : letters;
}

std::string whole(double value) {
    return std::to_string(saturate<std::int32_t>(std::round(value)));
}

std::string width_of(std::uint32_t glyph, const fonts::Face& face, char32_t character) {
    return message("{} [{}]", glyph, format_shortest(fonts::advance(face, character)));
}

std::string utf16(char32_t character) {
    std::string text;
    if (character > 0xFFFF) {
        const std::uint32_t rest = character - 0x10000;
        append_hex4(text, 0xD800 + (rest >> 10));
        append_hex4(text, 0xDC00 + (rest & 0x3FF));
    } else {
        append_hex4(text, character);
    }
    return text;
}

std::string character_map(const Glyphs& glyphs, const fonts::Face& face) {
    std::string map =
        "/CIDInit /ProcSet findresource begin 12 dict begin begincmap /CIDSystemInfo << /Registry "
        "(Adobe) /Ordering (UCS) /Supplement 0 >> def /CMapName /QUVUnicode def /CMapType 2 def 1 "
        "begincodespacerange <0000> <FFFF> endcodespacerange\n";
    constexpr std::size_t longest_block = 100;
    std::size_t left = glyphs.size(), in_block = 0;
    for (const auto& [glyph, character] : glyphs) {
        if (in_block == 0) {
            in_block = std::min(left, longest_block);
            left -= in_block;
            map += std::to_string(in_block) + " beginbfchar\n";
        }
        map += '<';
        append_hex4(map, glyph);
        map += "> <";
        for (const char32_t letter : meaning_of(face, character)) map += utf16(letter);
        map += ">\n";
        if (--in_block == 0) map += "endbfchar\n";
    }
    return map + "endcmap CMapName currentdict /CMap defineresource pop end end";
}

}  // namespace

std::u32string written_characters(const fonts::Face& face, char32_t form) {
    const std::u32string letters = letters_of(form);
    const std::size_t number =
        letters.size() == 2 ? ligature_alefs.find(letters[1]) : ligature_alefs.npos;
    if (letters[0] != U'\u0644' || number == ligature_alefs.npos) return {form};
    const char32_t empty = first_placeholder + static_cast<char32_t>(number);
    const fonts::Glyph& glyph = fonts::glyph(face, empty);
    if (glyph.number == 0 || glyph.lender || glyph.advance != 0) return {form};
    return {empty, form};
}

void append_hex4(std::string& out, std::uint32_t value) {
    for (int shift = 12; shift >= 0; shift -= 4) out += "0123456789ABCDEF"[value >> shift & 15];
}

std::size_t embed_font(PdfFile& file, const fonts::Face& face,
                       const std::set<char32_t>& characters) {
    Glyphs glyphs;
    std::string widths;
    for (const char32_t character : characters) {
        if (fonts::glyph(face, character).number != 0) {
            glyphs.emplace(fonts::glyph_code(face, character), character);
        } else if (widths.empty()) {  // glyph 0, a box, is for all characters that the font lacks
            widths = width_of(0, face, character);
        }
    }
    for (const auto& [glyph, character] : glyphs) {
        if (!widths.empty()) widths += ' ';
        widths += width_of(glyph, face, character);
    }

    const fonts::FontProgram program = fonts::font_program(face, characters);
    const std::size_t outlines = file.add_stream(
        program.bytes, program.postscript ? "/Subtype /CIDFontType0C"
                                          : message("/Length1 {}", program.bytes.size()));
    const fonts::FontMetrics m = fonts::metrics(face);
    const std::size_t descriptor = file.add(
        message("<< /Type /FontDescriptor /FontName /QUVDrafting /Flags 32 /FontBBox [{} {} {} {}] "
                "/ItalicAngle 0 /Ascent {} /Descent {} /CapHeight {} /StemV 80 /FontFile{} {} >>",
                whole(m.left), whole(m.bottom), whole(m.right), whole(m.top), whole(m.ascender),
                whole(m.descender), whole(m.capital_height), program.postscript ? 3 : 2,
                reference(outlines)));
    const std::size_t glyph_font = file.add(message(
        "<< /Type /Font /Subtype /CIDFontType{} /BaseFont /QUVDrafting /CIDSystemInfo << /Registry "
        "(Adobe) /Ordering (Identity) /Supplement 0 >> /FontDescriptor {} /DW 1000 /W [{}]{} >>",
        program.postscript ? 0 : 2, reference(descriptor), widths,
        program.postscript ? "" : " /CIDToGIDMap /Identity"));
    const std::size_t to_unicode = file.add_stream(character_map(glyphs, face));
    return file.add(
        message("<< /Type /Font /Subtype /Type0 /BaseFont /QUVDrafting /Encoding /Identity-H "
                "/DescendantFonts [{}] /ToUnicode {} >>",
                reference(glyph_font), reference(to_unicode)));
}

}  // namespace quv::output
