#include "base/fonts/text_order.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

TEST(TextOrder, PutsALineDownFromLeftToRight) {
    const std::pair<const char*, std::u32string> cases[]{
        {"Größe – 1:50, Москва", U"Größe – 1:50, Москва"},
        {"中文", U"中文"},
        {"שלום", U"םולש"},
        {"Room (חדר 12.5) m", U"Room (12.5 רדח) m"},
        {"חדר (א)", U"(א) רדח"},
        // Arabic letters are joined. The letters lam and alef together have a glyph of their own.
        {"سلام", U"\uFEE1\uFEFC\uFEB3"},
        {"بب ب", U"\uFE8F \uFE90\uFE91"},
        // U+200D joins its neighbours, and U+200C separates them. Both are invisible.
        {"ب\u200Dب\u200Cب", U"\uFE8F\uFE90\uFE91"},
        {"😀 א", U"א 😀"},
        // The first letter decides whether the paragraph runs from left to right or from right to
        // left.
        {"אין לגעת במוצגים.", U".םיגצומב תעגל ןיא"},
        {"3. חדר (12 m)", U"(m 12) רדח .3"},
        {"Inter חדר.", U"Inter רדח."},
        {"\u200F1 - 2", U"2 - 1"},
    };
    for (const auto& [line, expected] : cases) {
        std::u32string shown;
        each_shown(line, [&](char32_t form) { shown += form; });
        EXPECT_EQ(shown, expected) << line;
    }
}

TEST(TextOrder, TakesSyllablesForOneSign) {
    const struct {
        const char* line;
        std::vector<std::u32string> signs;
    } cases[]{
        {"नमस्ते", {U"न", U"म", U"स्ते"}},
        {"हिन्दी 2", {U"हि", U"न्दी", U" ", U"2"}},
        {"เก้าอี้", {U"เ", U"ก้", U"า", U"อี้"}},
        // Some systems store an accent, or the parts of a Korean syllable, as separate characters
        // in file names.
        {"e\u0301 x\u0304", {U"é", U" ", U"x\u0304"}},
        {"\u1112\u1161\u11AB\u1100\u1173\u11AF", {U"한", U"글"}},
    };
    for (const auto& [line, signs] : cases) {
        std::vector<std::u32string> shown;
        each_shown(line, [&](char32_t form) { shown.push_back(letters_of(form)); });
        EXPECT_EQ(shown, signs) << line;
    }
}

TEST(TextOrder, JoinsLettersWhoseFormsOnlyFontsKnow) {
    std::vector<std::u32string> drawn, letters;
    each_shown("گەڵ ܫܠ", [&](char32_t form) {
        drawn.push_back(drawn_letters_of(form));
        letters.push_back(letters_of(form));
    });
    const std::vector<std::u32string> joined{U"\u200Dܠ", U"ܫ\u200D", U" ",
                                             U"ڵ",       U"\u200Dە", U"گ\u200D"};
    EXPECT_EQ(drawn, joined);
    EXPECT_EQ(letters, (std::vector<std::u32string>{U"ܠ", U"ܫ", U" ", U"ڵ", U"ە", U"گ"}));
}

TEST(TextOrder, KnowsTheLettersOfAForm) {
    EXPECT_EQ(letters_of(U'\uFEFC'), U"\u0644\u0627");
    EXPECT_EQ(letters_of(U'\uFE88'), U"\u0625") << "one letter, not an alef and its mark";
    EXPECT_EQ(letters_of(U'ﬁ'), U"ﬁ");
}

}  // namespace
}  // namespace quv
