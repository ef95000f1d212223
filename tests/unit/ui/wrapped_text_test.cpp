#include "ui/toolkit/wrapped_text.h"

#include <gtest/gtest.h>

#include "ui/toolkit/typed_text.h"

namespace quv::ui {
namespace {

using platform::Key;

/// Letters of two widths; a line has room for ten narrow ones.
float width(char32_t character) { return character < 0x2E80 ? 1.0f : 2.0f; }
constexpr float room = 10;

TEST(WrappedText, BreakWhereAWordNoLongerFits) {
    struct Case {
        std::string text;
        std::vector<std::string> lines;
    };
    const Case cases[]{
        {"", {""}},
        {"a\n\nb\r\n", {"a", "", "b", ""}},
        {"door and window", {"door and", "window"}},
        {"exactly 10 more", {"exactly 10", "more"}},
        {"unbreakable", {"unbreakabl", "e"}},
        {"a unbreakable", {"a", "unbreakabl", "e"}},
        {"東京都千代田区 a", {"東京都千代", "田区 a"}},
        {"S:\\Plans\\part", {"S:\\Plans\\p", "art"}},
    };
    for (const Case& c : cases) {
        const WrappedText text(c.text, room, width);
        std::vector<std::string> lines;
        for (std::size_t i = 0; i < text.count(); ++i) lines.emplace_back(text.line(i));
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
    const Case cases[]{
        {2, {Key::Down}, 11},     {5, {Key::Down, Key::Down, Key::Down}, 23},  // over a short line
        {2, {Key::Up}, 0},        {20, {Key::Down, Key::Down}, 29},
        {10, {Key::Home}, 9},     {2, {Key::End}, 8},
        {20, {Key::End}, 27},  // before the last letter, where a word is cut
        {2, {Key::PageDown}, 20},
    };
    for (const Case& c : cases) {
        TextEdit edit;
        LineMoves moves;
        edit.go_to(c.from);
        for (const Key key : c.keys) press_in_lines(text, edit, moves, key, {}, 4);
        EXPECT_EQ(edit.caret(text.text()), c.to) << "case " << &c - cases;
    }
}

TEST(WrappedText, ANarrowFieldShowsTheCaretAndNoNeedlessGap) {
    const std::string line(30, 'x');
    struct Case {
        std::size_t first, caret, then;
    };
    for (const Case& c :
         {Case{0, 5, 0}, Case{0, 15, 8}, Case{10, 8, 6}, Case{25, 30, 20}, Case{12, 15, 12}}) {
        EXPECT_EQ(scrolled_line(line, c.first, c.caret, room, width), c.then)
            << c.first << ", " << c.caret;
    }
}

}  // namespace
}  // namespace quv::ui
