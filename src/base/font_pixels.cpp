/*
 * Renders one character to a grey bitmap with FreeType. The lock covers the copying too, since the
 * next load overwrites the glyph slot.
 */
#include "base/font_face.h"

namespace quv::fonts {

Pixels pixels(const Face& face, char32_t character, int line_height) {
    const std::lock_guard lock(freetype_mutex());
    FT_Face from = face.freetype();
    // FreeType counts in 1/64 pixel: a line of 20 pixels asks for 1280, from ascender to
    // descender.
    FT_Size_RequestRec size{FT_SIZE_REQUEST_TYPE_REAL_DIM, 0, line_height * 64, 0, 0};
    Pixels made;
    if (FT_Request_Size(from, &size) != 0 ||
        FT_Load_Char(from, character, FT_LOAD_RENDER | FT_LOAD_TARGET_LIGHT) != 0) {
        return made;
    }
    const FT_GlyphSlot glyph = from->glyph;
    const FT_Bitmap& bitmap = glyph->bitmap;
    made = {.width = static_cast<int>(bitmap.width),
            .height = static_cast<int>(bitmap.rows),
            .left = glyph->bitmap_left,
            .top = -glyph->bitmap_top,
            .advance = static_cast<float>(glyph->advance.x) / 64};
    for (int row = 0; row < made.height; ++row) {
        // Rows are `pitch` bytes apart, which can be more than `width`, so each is copied alone.
        const std::uint8_t* begin = bitmap.buffer + row * bitmap.pitch;
        made.covered.insert(made.covered.end(), begin, begin + made.width);
    }
    return made;
}

}  // namespace quv::fonts
