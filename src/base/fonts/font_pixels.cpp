/*
 * Turns one character of a face into coverage values, a byte per pixel, with rows from the top
 * down. `pixels` lets FreeType render what the face's own character map lists, and otherwise hands
 * the contours kept by the face to `filled`. Both ways measure `left` and `top` from the pen
 * position on the baseline, with y pointing down.
 */
#include <climits>
#include <cmath>

#include "base/fonts/font_face.h"
#include FT_OUTLINE_H

// Draws single characters as pixels, for the texts of the interface.
namespace quv::fonts {
namespace {

/// Draws a glyph from its contours. FreeType itself draws only characters that the font contains.
/// So this function draws syllables, such as those of Devanagari, which consist of several glyphs,
/// and characters that come from another font. `scale` is the height of capitals in pixels.
Pixels filled(FT_Library library, const Glyph& glyph, double scale) {
    std::size_t count = 0;
    for (const auto& contour : glyph.contours) count += contour.size();
    FT_Outline outline;
    Pixels made{.advance = static_cast<float>(glyph.advance * scale)};
    // Points are indexed with `short` below. A glyph with too many points yields just its advance.
    if (count > SHRT_MAX ||
        FT_Outline_New(library, static_cast<FT_UInt>(count),
                       static_cast<FT_Int>(glyph.contours.size()), &outline) != 0) {
        return made;
    }
    short point = 0, end = 0;
    for (const auto& contour : glyph.contours) {
        for (const auto [x, y] : contour) {
            outline.tags[point] = FT_CURVE_TAG_ON;
            outline.points[point++] = {std::lround(x * scale * 64), std::lround(y * scale * 64)};
        }
        outline.contours[end++] = static_cast<short>(point - 1);
    }
    FT_BBox box;
    FT_Outline_Get_CBox(&outline, &box);
    // Widens the box from 64ths of a pixel to whole pixels: `>> 6` rounds down, and adding 63
    // first rounds up. With yMax = 650 and yMin = -70, `top` is -11 and `height` is 2 + 11 = 13.
    made.left = static_cast<int>(box.xMin >> 6);
    made.top = -static_cast<int>((box.yMax + 63) >> 6);
    made.width = static_cast<int>((box.xMax + 63) >> 6) - made.left;
    made.height = -static_cast<int>(box.yMin >> 6) - made.top;
    made.covered.resize(static_cast<std::size_t>(made.width) *
                        static_cast<std::size_t>(made.height));
    FT_Outline_Translate(&outline, -made.left * 64, (made.top + made.height) * 64);
    FT_Bitmap bitmap{};
    bitmap.rows = static_cast<unsigned>(made.height);
    bitmap.width = static_cast<unsigned>(made.width);
    bitmap.pitch = made.width;
    bitmap.buffer = made.covered.data();
    bitmap.num_grays = 256;
    bitmap.pixel_mode = FT_PIXEL_MODE_GRAY;
    FT_Outline_Get_Bitmap(library, &outline, &bitmap);
    FT_Outline_Done(library, &outline);
    return made;
}

}  // namespace

// The descender is usually negative, so 1500 / (1900 + 500) gives 0.625.
double capitals_in_line(const Face& face) {
    return face.capital_height() / (face.freetype()->ascender - face.freetype()->descender);
}

Pixels pixels(const Face& face, char32_t character, int line_height) {
    // This must precede the lock: both calls may lock the same mutex, which isn't recursive.
    const Glyph* drawn = is_listed(face, character) ? nullptr : &glyph(face, character);
    const std::lock_guard lock(freetype_mutex());
    FT_Face from = face.freetype();
    if (drawn) return filled(from->glyph->library, *drawn, line_height * capitals_in_line(face));
    // Fits ascender minus descender to the line height, as `capitals_in_line` does, so both ways
    // draw at one size.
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
    // Rows are copied singly because `pitch` may exceed the width, and under the lock because the
    // next glyph load overwrites the slot.
    for (int row = 0; row < made.height; ++row) {
        const std::uint8_t* begin = bitmap.buffer + row * bitmap.pitch;
        made.covered.insert(made.covered.end(), begin, begin + made.width);
    }
    return made;
}

}  // namespace quv::fonts
