/*
 * Writes a font file with three letters, reads it back with FreeType and compares the measures of
 * "H" with those of the original face. The glyphs keep the codes that they have in that face.
 */
#include "base/fonts/drawn_font.h"

#include <gtest/gtest.h>

#include "base/fonts/font_embedding.h"

#include <ft2build.h>
#include FT_FREETYPE_H

namespace quv::fonts {
namespace {

TEST(DrawnFont, HoldsTheLettersAsTheFaceDrawsThem) {
    const FacePtr face = fonts::face(default_family);
    std::map<std::uint32_t, char32_t> letters;
    for (const char32_t letter : std::u32string_view(U"HOé"))
        letters[glyph_code(*face, letter)] = letter;
    const std::string file = drawn_font(*face, letters);

    FT_Library library;
    ASSERT_EQ(FT_Init_FreeType(&library), 0);
    FT_Face read;
    // FreeType doesn't copy the bytes, so `file` must outlive `read`.
    ASSERT_EQ(FT_New_Memory_Face(library, reinterpret_cast<const FT_Byte*>(file.data()),
                                 static_cast<FT_Long>(file.size()), 0, &read),
              0);
    // Programs that read the file find the glyphs by their codes. "H" reaches from 201 to 1339
    // units, and an em has 2048 units.
    for (const auto& [code, letter] : letters)
        EXPECT_EQ(FT_Load_Glyph(read, code, FT_LOAD_NO_SCALE), 0);
    ASSERT_EQ(FT_Load_Glyph(read, glyph_code(*face, U'H'), FT_LOAD_NO_SCALE), 0);
    const FT_Glyph_Metrics& h = read->glyph->metrics;
    // The written font has 1000 units per em, so 201 becomes 201 * 1000 / 2048 = 98. The width is
    // 1339 - 201 = 1138 before scaling.
    EXPECT_NEAR(h.horiBearingX, 201 * 1000 / 2048, 1);
    EXPECT_NEAR(h.width, 1138 * 1000 / 2048, 1);
    EXPECT_NEAR(h.height, 1493 * 1000 / 2048, 1);
    // This also frees the face, and with it the metrics behind `h`.
    FT_Done_FreeType(library);
}

}  // namespace
}  // namespace quv::fonts
