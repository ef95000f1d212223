#include "base/fonts/fonts.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <thread>

#include "base/fonts/text_order.h"

namespace quv::fonts {
namespace {

TEST(Fonts, UnknownFamiliesGiveTheFontThatIsAlwaysThere) {
    const FacePtr known = face(default_family);
    ASSERT_TRUE(known);
    EXPECT_EQ(face("No Such Family"), known);
    EXPECT_EQ(face("sans-serif"), known);  // the system would offer a substitute for "sans-serif"
    EXPECT_EQ(face(""), known);
    EXPECT_EQ(file_bytes(*known).substr(0, 4), std::string_view("\0\1\0\0", 4));
    const auto all = families();
    EXPECT_TRUE(std::is_sorted(all.begin(), all.end()));
    EXPECT_EQ(std::count(all.begin(), all.end(), default_family), 1);
    for (const std::string& family : all)
        EXPECT_EQ(face(family) == known, family == default_family) << family;
}

TEST(Fonts, CapitalsAreAsHighAsTheText) {
    const Glyph& h = glyph(*face(default_family), U'H');
    ASSERT_EQ(h.contours.size(), 1u);
    EXPECT_EQ(h.contours[0].size(), 12u);
    float lowest = 1, highest = 0;
    for (const auto& point : h.contours[0]) {
        lowest = std::min(lowest, point.y);
        highest = std::max(highest, point.y);
    }
    EXPECT_FLOAT_EQ(lowest, 0);
    EXPECT_NEAR(highest, 1, 0.02);
    EXPECT_EQ(glyph(*face(default_family), U'o').contours.size(), 2u);
    EXPECT_TRUE(glyph(*face(default_family), U' ').contours.empty());
}

TEST(Fonts, AWidthIsTheSumOfTheAdvances) {
    // "H" is 1540 units wide, and an em has 2048 units. The font doesn't state the height of its
    // capitals, so the program takes 0.72 em, which is 1474 units.
    EXPECT_DOUBLE_EQ(line_width(default_family, "H", 2.5), 2.5 * 1540 / 1474);
    EXPECT_DOUBLE_EQ(line_width(default_family, "HHHH", 1), 4 * 1540.0 / 1474);
    EXPECT_EQ(line_width(default_family, "", 2.5), 0);
    // A character that no font has is half an em wide.
    EXPECT_DOUBLE_EQ(line_width(default_family, "\U000E0FFF", 1), 1024.0 / 1474);
}

TEST(Fonts, TakeFromOthersWhatTheyLack) {
    // "DejaVu Sans" has no glyph for "Ⓐ", but the font of the interface has one. That font is
    // installed on every machine that builds the program.
    const FacePtr known = face(default_family);
    const Glyph& circled = glyph(*known, U'Ⓐ');
    ASSERT_TRUE(circled.lender);
    EXPECT_FALSE(circled.contours.empty());
    EXPECT_NEAR(line_width(default_family, "Ⓐ", 2), 2 * circled.advance, 1e-6);
    const auto pieces = runs(known, "axis Ⓐ");
    ASSERT_EQ(pieces.size(), 2u);
    EXPECT_EQ(pieces[1].face, circled.lender);
    EXPECT_FALSE(glyph(*known, U'A').lender);
}

/// Viewers of SVG files arrange the characters of each run themselves, for example for Hebrew. The
/// result must be the order in `Run::characters`.
TEST(Fonts, ViewersOfARunSeeWhatStandsInItsLine) {
    const FacePtr latin = face("Inter");  // Inter, the font of the interface, has no Hebrew letters
    const char* const lines[]{
        "א, (ב)",          "Room א, (ב) 1:50.", "אולם Inter, 12-14 (ב).", "(12) א",
        "من 200-240 ملم.", "غرفة200-240",       "a من 200-240 b",         "1. א",
        "א Ⓐ12 b, c.",     "א (Tom, Ⓐ) ב!",     "a (ב, 3) ג: 5%",         "\u200F1 a",
        "Hall (א) 1450.",  "a [ورق], 3 mm",     "אולם (Ⓐ) Basel 1433",    "א\u202Db(ג\u202C) 3"};
    for (const std::string_view line : lines) {
        for (const auto& run : runs(latin, line)) {
            std::string stored;
            for (const char32_t character : run.stored) append_utf8(stored, character);
            std::u32string seen;
            for (const ShownCharacter& shown : shown_order({stored, false}))
                if (shown.form != 0) seen += shown.form;
            EXPECT_EQ(seen, run.characters) << line;
        }
    }
}

TEST(Fonts, NothingIsSeenOfSoftHyphens) {
    const char* word = "\u00ADDonau\u00ADdampf\u00AD";
    EXPECT_DOUBLE_EQ(line_width(default_family, word, 2),
                     line_width(default_family, "Donaudampf", 2));
    const auto pieces = runs(face(default_family), word);
    ASSERT_EQ(pieces.size(), 1u);
    EXPECT_EQ(pieces[0].characters, U"Donaudampf");
    EXPECT_EQ(pieces[0].stored, U"Donaudampf");  // the stored text must be found by a search
}

TEST(Fonts, PutTheMarksOfASyllableWhereTheyBelong) {
    const FacePtr known = face(default_family);
    const auto top_of = [&](std::string_view line) {
        float top = 0;
        each_shown(line, [&](char32_t form) {
            for (const auto& contour : glyph(*known, form).contours)
                for (const Glyph::Point point : contour) top = std::max(top, point.y);
        });
        return top;
    };
    // In Lao, a tone mark stands higher above a high letter than above a low one.
    EXPECT_GT(top_of("ຟ້"), top_of("ກ້") + 0.1f);
    EXPECT_EQ(line_width(default_family, "ຟ້", 1), line_width(default_family, "ຟ", 1));
}

TEST(Fonts, ManyThreadsMeasureAtOnce) {
    std::string line;
    for (char c = ' '; c < '~'; ++c) line += c;
    std::vector<double> widths(8);
    std::vector<std::thread> threads;
    for (double& width : widths) {
        threads.emplace_back([&] { width = line_width("Some Family", line + "äöüß€", 1); });
    }
    for (std::thread& thread : threads) thread.join();
    EXPECT_GT(widths[0], 50);
    EXPECT_EQ(std::count(widths.begin(), widths.end(), widths[0]), 8);
}

}  // namespace
}  // namespace quv::fonts
