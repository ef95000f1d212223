/*
 * Lets HarfBuzz choose and place the glyphs for a few letters. A `Shaper` keeps one HarfBuzz font
 * for its whole life, while each call of `shape` fills a new buffer. Positions come out in font
 * units, since no other scale is set.
 */
#include "base/fonts/font_shaping.h"

#include <hb-ot.h>
#include <hb.h>

namespace quv::fonts {
namespace {

hb_font_t* open_font(std::string_view file, int index) {
    hb_blob_t* blob = hb_blob_create(file.data(), static_cast<unsigned>(file.size()),
                                     HB_MEMORY_MODE_READONLY, nullptr, nullptr);
    // The upper 16 bits of the index select a style of a variable font, counted from 1.
    const auto number = static_cast<unsigned>(index);
    hb_face_t* face = hb_face_create(blob, number & 0xFFFF);
    hb_font_t* font = hb_font_create(face);
    // HarfBuzz counts styles from 0: index 0x20001 selects font 1 and its style 1.
    if (number >> 16 > 0) hb_font_set_var_named_instance(font, (number >> 16) - 1);
    // The font holds its own reference to the face, and the face to the blob, so only the local
    // references end here.
    hb_face_destroy(face);
    hb_blob_destroy(blob);
    return font;
}

}  // namespace

Shaper::Shaper(std::string_view file, int index) : font_(open_font(file, index), hb_font_destroy) {}

ShapedGlyphs Shaper::shape(std::u32string_view letters) const {
    const std::unique_ptr<hb_buffer_t, void (*)(hb_buffer_t*)> buffer(hb_buffer_create(),
                                                                      hb_buffer_destroy);
    const auto size = static_cast<int>(letters.size());
    hb_buffer_add_utf32(buffer.get(), reinterpret_cast<const std::uint32_t*>(letters.data()), size,
                        0, size);
    hb_buffer_guess_segment_properties(buffer.get());
    // Without this flag, invisible characters such as joiners could add glyphs, and
    // `Face::glyphs_of` rejects a joined form with more than one.
    hb_buffer_set_flags(buffer.get(), HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES);
    hb_shape(font_.get(), buffer.get(), nullptr, 0);
    unsigned count = 0;
    const hb_glyph_info_t* glyphs = hb_buffer_get_glyph_infos(buffer.get(), &count);
    const hb_glyph_position_t* places = hb_buffer_get_glyph_positions(buffer.get(), &count);
    ShapedGlyphs shaped;
    long pen = 0;
    for (unsigned i = 0; i < count; ++i) {
        // Glyph 0 stands for a missing character, and one is enough to discard the whole result.
        if (glyphs[i].codepoint == 0) return {};
        // After an advance of 600, an offset of -50 places the next glyph at 550.
        shaped.glyphs.push_back(
            {glyphs[i].codepoint, pen + places[i].x_offset, places[i].y_offset});
        pen += places[i].x_advance;
    }
    shaped.advance = static_cast<double>(pen);
    return shaped;
}

}  // namespace quv::fonts
