#include "base/fonts/font_face.h"

#include <algorithm>

#include "base/fonts/font_outline.h"
#include "base/fonts/text_order.h"
#include FT_TRUETYPE_TABLES_H
#include FT_TRUETYPE_TAGS_H

namespace quv::fonts {
namespace {

FT_Library library() {
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

double stated_capital_height(FT_Face face) {
    const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    if (table && table->version >= 2 && table->version != 0xFFFF && table->sCapHeight > 0) {
        return table->sCapHeight;
    }
    return std::max(1, face->units_per_EM * 72 / 100);
}

bool has_outlines(FT_Face face) {
    const auto has = [face](FT_ULong table) {
        FT_ULong size = 0;
        return FT_Load_Sfnt_Table(face, table, 0, nullptr, &size) == 0 && size > 0;
    };
    return face->units_per_EM != 0 && FT_IS_SFNT(face) &&
           (has(TTAG_glyf) || has(TTAG_CFF) || has(TTAG_CFF2));
}

bool is_control(char32_t character) {
    return character < 0x20 || (character >= 0x7F && character < 0xA0);
}
/// Whether a character is for private use. Each font gives such a character another meaning, so
/// other fonts of the system are no substitute.
bool is_private(char32_t character) {
    return (character >= 0xE000 && character < 0xF900) ||
           (character >= 0xF0000 && character < first_syllable);
}

}  // namespace

std::mutex& freetype_mutex() {
    static auto* mutex = new std::mutex;
    return *mutex;
}

FacePtr Face::open(std::string_view bytes, int index, std::string_view family) {
    const std::lock_guard lock(freetype_mutex());
    FT_Face face = nullptr;
    if (FT_New_Memory_Face(library(), reinterpret_cast<const FT_Byte*>(bytes.data()),
                           static_cast<FT_Long>(bytes.size()), index, &face) != 0) {
        return nullptr;
    }
    if (!has_outlines(face)) {
        FT_Done_Face(face);
        return nullptr;
    }
    return FacePtr(new Face(bytes, index, family, face));
}

Face::Face(std::string_view bytes, int index, std::string_view family, FT_Face face)
    : bytes_(bytes),
      index_(index),
      family_(family),
      face_(face),
      capital_height_(stated_capital_height(face)) {}

const Face::Entry& Face::entry(char32_t character) const {
    if (character > last_syllable) character = 0xFFFD;
    Page* page = pages_[character / page_size].load(std::memory_order_acquire);
    if (page) {
        const Entry* known = (*page)[character % page_size].load(std::memory_order_acquire);
        if (known) return *known;
    }
    return add(character);
}

double Face::width(std::string_view line, double height) const {
    double units = 0;
    each_shown(line, [&](char32_t character) { units += entry(character).advance; });
    return units * height / capital_height_;
}

const Face::Entry& Face::add(char32_t character) const {
    const Entry* made = make(character);
    const std::lock_guard lock(freetype_mutex());
    std::atomic<Page*>& page = pages_[character / page_size];
    if (!page.load()) page.store(new Page{}, std::memory_order_release);
    std::atomic<const Entry*>& place = (*page.load())[character % page_size];
    if (const Entry* known = place.load()) {  // another thread has added the entry meanwhile
        delete made;
        return *known;
    }
    place.store(made, std::memory_order_release);
    return *made;
}

bool Face::has(char32_t character) const {
    const std::lock_guard lock(freetype_mutex());
    return !glyphs_of(character).glyphs.empty();
}

ShapedGlyphs Face::glyphs_of(char32_t character) const {
    const FT_UInt number = is_syllable(character) ? 0 : FT_Get_Char_Index(face_, character);
    if (number != 0) return {{{number}}};
    if (!is_syllable(character) && !is_joined_form(character)) return {};
    if (!shaper_) shaper_.emplace(bytes_, index_);
    ShapedGlyphs shaped = shaper_->shape(drawn_letters_of(character));
    // The joined form of an Arabic letter must be a single glyph. Only a syllable, a group of
    // characters that is drawn as one sign, may consist of several glyphs.
    if (!is_syllable(character) && shaped.glyphs.size() != 1) return {};
    return shaped;
}

const Face::Entry* Face::make(char32_t character) const {
    if (character == soft_hyphen) return new Entry();
    if (Entry* own = load(character)) return own;
    static const FacePtr fallback = face(default_family);
    if (Entry* other = borrow(character, fallback)) return other;
    if (!is_control(character) && !is_private(character)) {
        if (Entry* other = borrow(character, face_with(character))) return other;
    }
    // Few fonts have all joined forms of the rarer Arabic letters. In place of a missing form, the
    // letter is drawn as if it stood alone.
    const std::u32string letters = letters_of(character);
    if (letters.size() == 1 && letters[0] != character) return new Entry(entry(letters[0]));
    return new Entry(missing(character));
}

/// Returns the glyph and the width of a character from another face, scaled to the size of this
/// one. `lender` is the other face. Returns null if `lender` is null, is this face itself, or lacks
/// the character.
Face::Entry* Face::borrow(char32_t character, const FacePtr& lender) const {
    Entry* other = lender && lender.get() != this ? lender->load(character) : nullptr;
    if (!other) return nullptr;
    other->advance = other->glyph.advance * capital_height_;
    other->glyph.lender = lender;
    return other;
}

/// Returns the glyph and the width that this face has for a character, or null if it lacks the
/// character.
Face::Entry* Face::load(char32_t character) const {
    const std::lock_guard lock(freetype_mutex());
    const ShapedGlyphs shaped = glyphs_of(character);
    if (shaped.glyphs.empty()) return nullptr;
    return new Entry(is_syllable(character) ? load_shaped(shaped)
                                            : load_glyph(shaped.glyphs[0].number));
}

Face::Entry Face::load_shaped(const ShapedGlyphs& shaped) const {
    Entry entry;
    for (const PlacedGlyph& placed : shaped.glyphs) {
        Glyph part = load_glyph(placed.number).glyph;
        for (auto& contour : part.contours) {
            for (Glyph::Point& point : contour) {
                point.x += static_cast<float>(static_cast<double>(placed.x) / capital_height_);
                point.y += static_cast<float>(static_cast<double>(placed.y) / capital_height_);
            }
            entry.glyph.contours.push_back(std::move(contour));
        }
    }
    entry.advance = shaped.advance;
    entry.glyph.advance = static_cast<float>(shaped.advance / capital_height_);
    entry.glyph.number = shaped.glyphs[0].number;
    return entry;
}

Face::Entry Face::load_glyph(FT_UInt number) const {
    Entry entry;
    entry.advance = face_->units_per_EM / 2.0;
    if (FT_Load_Glyph(face_, number, FT_LOAD_NO_SCALE) == 0) {
        entry.advance = static_cast<double>(face_->glyph->metrics.horiAdvance);
        if (face_->glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
            entry.glyph.contours = flatten(face_->glyph->outline, 1 / capital_height_);
        }
    }
    entry.glyph.advance = static_cast<float>(entry.advance / capital_height_);
    entry.glyph.number = number;
    return entry;
}

/// Returns the glyph that the face shows for characters that it lacks, usually a box. Control
/// characters show nothing.
Face::Entry Face::missing(char32_t character) const {
    Entry entry;
    if (!is_control(character)) {
        const std::lock_guard lock(freetype_mutex());
        entry = load_glyph(0);
    }
    entry.advance = face_->units_per_EM / 2.0;
    entry.glyph.advance = static_cast<float>(entry.advance / capital_height_);
    return entry;
}

}  // namespace quv::fonts
