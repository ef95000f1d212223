#include "ui/toolkit/wrapped_text.h"

#include <gtest/gtest.h>

#include "ui/toolkit/typed_text.h"

namespace quv::ui {
namespace {

using platform::Key;

/// Returns the width of a character: 1 for narrow ones, such as Latin and Hebrew letters, and 2 for
/// Chinese ones. Ten narrow characters fit into a line.
float width(char32_t character) { return character < 0x2E80 ? 1.0f : 2.0f; }
constexpr float room = 10;

TEST(WrappedText, BreakWhereAWordNoLongerFits) {
    struct Case {
        std::string text;
        std::vector<std::string> lines;
    };
    // An empty text still has one line, and a final line break opens another. The space at a break
    // belongs to neither line. The thumb and its skin tone stay together: 8 + 2 would fit, but
    // both need 8 + 4.
    const Case cases[]{
        {"", {""}},
        {"a\n\nb\r\n", {"a", "", "b", ""}},
        {"door and window", {"door and", "window"}},
        {"exactly 10 more", {"exactly 10", "more"}},
        {"unbreakable", {"unbreakabl", "e"}},
        {"a unbreakable", {"a", "unbreakabl", "e"}},
        {"東京都千代田区 a", {"東京都千代", "田区 a"}},
        {"unbroken👍🏽b", {"unbroken", "👍🏽b"}},
        {"S:\\Plans\\part", {"S:\\Plans\\p", "art"}},
    };
    for (const Case& c : cases) {
        const WrappedText text(c.text, room, width);
        std::vector<std::string> lines;
        for (std::size_t i = 0; i < text.count(); ++i) lines.emplace_back(text.line(i).text);
        EXPECT_EQ(lines, c.lines) << c.text;
    }
}

TEST(WrappedText, KeysMoveFromLineToLine) {
    const WrappedText text("door and window\nx\nunbreakable", room, width);
    struct Case {
        std::size_t from;
        std::vector<Key> keys;
        std::size_t to;
    };
    // The lines start at bytes 0, 9, 16, 18 and 28. Three times down from 5 leads to 14, to 17 at
    // the end of "x", then to 23, so column 5 outlasts the short line.
    const Case cases[]{
        {2, {Key::Down}, 11},     {5, {Key::Down, Key::Down, Key::Down}, 23},  // past a short line
        {2, {Key::Up}, 0},        {20, {Key::Down, Key::Down}, 29},
        {10, {Key::Home}, 9},     {2, {Key::End}, 8},
        {20, {Key::End}, 27},  // before the last letter: behind it, the next line begins
        {2, {Key::PageDown}, 20},
    };
    for (const Case& c : cases) {
        // New for each case, so that no column kept from earlier presses steers this one.
        TextEdit edit;
        LineMoves moves;
        edit.go_to(c.from);
        for (const Key key : c.keys) press_in_lines(text, edit, moves, key, {}, 4);
        EXPECT_EQ(edit.caret(text.text()), c.to) << "case " << &c - cases;
    }
}

/// The line breaks between the two Hebrew words. The two lines look like this:
///
///     ab רדח
///     םלוע cd
TEST(WrappedText, ArrowKeysStayOnALineOfBothDirections) {
    const WrappedText text("ab חדר עולם cd", room, width);
    ASSERT_EQ(text.count(), 2u);
    TextEdit edit;
    LineMoves moves;
    edit.go_to(0);
    const auto press = [&](Key key) {
        press_in_lines(text, edit, moves, key, {}, 4);
        return edit.caret(text.text());
    };
    for (const std::size_t place : {1, 2, 3, 7, 5, 18, 16, 14, 12, 10, 19, 20, 21, 21})
        EXPECT_EQ(press(Key::Right), place);
    // Places 3 and 9 share one x on the first line: the way right stops at 3, the way back at 9.
    for (const std::size_t place : {20, 19, 10, 12, 14, 16, 18, 5, 7, 9, 2, 1, 0, 0})
        EXPECT_EQ(press(Key::Left), place);
}

TEST(WrappedText, ANarrowFieldShowsTheCaretAndNoNeedlessGap) {
    const std::string line(30, 'x');
    struct Case {
        std::size_t first, caret, then;
    };
    // From 25 only five letters would show, so the line moves back to 20 and fills the room.
    for (const Case& c :
         {Case{0, 5, 0}, Case{0, 15, 8}, Case{10, 8, 6}, Case{25, 30, 20}, Case{12, 15, 12}}) {
        EXPECT_EQ(scrolled_line(line, c.first, c.caret, room, width), c.then)
            << c.first << ", " << c.caret;
    }
}

/// The text "ab חד ef" is shown as "ab דח ef". Each Hebrew letter has two bytes.
TEST(Line, CaretAndPointerFindHebrewLettersAsTheyStand) {
    const std::string line = "ab חד ef";
    const std::pair<std::size_t, float> carets[]{{0, 0}, {3, 3}, {5, 4}, {7, 3}, {8, 6}, {10, 8}};
    for (const auto& [place, x] : carets) EXPECT_EQ(caret_x(line, place, width), x) << place;
    // The second Hebrew letter, at byte 5, covers x 3 to 4. Its left edge is its end, so 3.2 is
    // nearest to 7 and 3.8 to 5.
    const struct {
        float x;
        std::size_t letter, nearest;
    } points[]{{-1, 0, 0}, {0.8f, 0, 1}, {3.2f, 5, 7}, {3.8f, 5, 5}, {4.8f, 3, 3}, {99, 9, 10}};
    for (const auto& [x, letter, nearest] : points) {
        const PointedAt found = pointed_at(line, x, width);
        EXPECT_EQ(found.letter, letter) << x;
        EXPECT_EQ(found.nearest, nearest) << x;
    }
    const auto selected = stretches(line, 0, 5, width);  // selects half of the Hebrew word
    ASSERT_EQ(selected.size(), 2u);
    EXPECT_EQ(selected[0].right, 3);
    EXPECT_EQ(selected[1].left, 4);
    EXPECT_EQ(selected[1].right, 5);
}

TEST(Line, ArrowKeysLeadThroughLettersOfBothDirections) {
    struct Case {
        const char* line;
        std::size_t place;
        std::vector<std::size_t> to_right;
    };
    for (const auto& [line, place, to_right] :
         {Case{"ab חד ef", 0, {1, 2, 3, 5, 8, 9, 10}}, Case{"חדר", 6, {4, 2, 0}}}) {
        std::size_t at = place;
        for (const std::size_t next : to_right) {
            at = place_beside(line, at, false);
            EXPECT_EQ(at, next) << line;
        }
        EXPECT_EQ(place_beside(line, at, false), at) << line;
        for (std::size_t i = 0; i < to_right.size(); ++i) at = place_beside(line, at, true);
        // Compares x, not places, since different places can share one x, as 3 and 7 do above.
        EXPECT_EQ(caret_x(line, at, width), caret_x(line, place, width)) << line;
    }
}

}  // namespace
}  // namespace quv::ui
