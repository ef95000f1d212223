/*
 * Checks the basic text functions: trimming, comparing, cutting, joining, filling in messages and
 * repairing UTF-8. Trimming knows the white space of Unicode, while the comparisons and
 * `ascii_upper` change ASCII letters only.
 */
#include "base/text.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

TEST(Text, TrimsEveryKindOfWhiteSpace) {
    EXPECT_EQ(trim(" \t\r\n a b \u00A0\u2003\u3000"), "a b");
    EXPECT_EQ(trim("\u2003\u00E9\u0085"), "\u00E9");
    EXPECT_EQ(trim(" \n"), "");
    EXPECT_EQ(trim("\x85"), "\x85");  // an invalid byte is no white space
}

TEST(Text, ComparesWithoutAsciiCase) {
    EXPECT_TRUE(equal_ignoring_case("LiNe", "lInE"));
    EXPECT_FALSE(equal_ignoring_case("line", "lines"));
    EXPECT_FALSE(equal_ignoring_case("Ä", "ä"));
    EXPECT_TRUE(starts_ignoring_case("Polyline", "POLY"));
    EXPECT_FALSE(starts_ignoring_case("Po", "POLY"));
    // The brace directly follows z in ASCII, so it shows a range that is one too long.
    EXPECT_EQ(ascii_upper("aÄz{"), "AÄZ{");
}

TEST(Text, CutsJoinsAndFills) {
    EXPECT_EQ(split("a,,b", ','), (std::vector<std::string_view>{"a", "", "b"}));
    EXPECT_EQ(split("", ','), (std::vector<std::string_view>{""}));
    EXPECT_EQ(join({"", "a", "b"}, "; "), "; a; b");
    // Matches are taken from the left and don't overlap: the first two letters become b, and the
    // last one stays.
    EXPECT_EQ(replace_all("aaa", "aa", "b"), "ba");
    // Braces in an inserted value are not filled in again.
    EXPECT_EQ(message("{} of {}: {}", 3, std::string("{}"), "x"), "3 of {}: x");
    EXPECT_EQ(message("none"), "none");
}

TEST(Text, ReplacesWrongUtf8ByOneCharacterForEachFault) {
    // A character that is cut off counts as one fault, however many of its bytes are there. In an
    // overlong form, a surrogate or a value above U+10FFFF, each byte is a fault.
    const std::pair<std::string, const char*> cases[] = {
        {"plain text, long enough for words \xC3\xA9", "plain text, long enough for words é"},
        {"\xC3", "\uFFFD"},
        {"\xE2\x82", "\uFFFD"},
        {"\xE2\x82x", "\uFFFDx"},
        {"\xC0\xAF", "\uFFFD\uFFFD"},
        {"\xED\xA0\x80", "\uFFFD\uFFFD\uFFFD"},
        {"\xF4\x90\x80\x80", "\uFFFD\uFFFD\uFFFD\uFFFD"},
        {"\xF0\x9F\x98\x80", "\U0001F600"},
        {"\xFF", "\uFFFD"},
    };
    for (const auto& [text, expected] : cases) {
        EXPECT_EQ(clean_utf8(text), expected);
        // Repair leaves valid text unchanged, so the text is valid exactly if it equals the
        // expected result.
        EXPECT_EQ(valid_utf8(text), text == expected);
        EXPECT_TRUE(valid_utf8(clean_utf8(text)));
    }
}

}  // namespace
}  // namespace quv
