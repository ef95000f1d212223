/*
 * Tests editing of a single string by keys, insertion, selection and undo. The text belongs to the
 * caller and is passed to each call, while TextEdit keeps the caret, the selection and the
 * history. It must therefore cope with a text that has changed between two calls.
 */
#include "ui/toolkit/text_edit.h"

#include <gtest/gtest.h>

namespace quv::ui {
namespace {

using platform::Key;

constexpr platform::Modifiers plain{}, ctrl{.ctrl = true};

TEST(TextEdit, MovesAndDeletesWholeCharactersAndWords) {
    std::string line;
    TextEdit edit;
    edit.insert(line, "größe 10,20");
    // Goes back over "10,20" as one word, since the comma doesn't divide it. Backspace then
    // removes the space before it.
    edit.press(line, Key::Left, ctrl);
    edit.press(line, Key::Backspace, plain);
    EXPECT_EQ(line, "größe10,20");
    edit.press(line, Key::Home, plain);
    // Three steps pass "grö", though it has four bytes. Delete then takes the whole "ß", and
    // Backspace the whole "ö".
    for (int i = 0; i < 3; ++i) edit.press(line, Key::Right, plain);
    edit.press(line, Key::Delete, plain);
    EXPECT_EQ(line, "gröe10,20");
    edit.press(line, Key::Backspace, plain);
    EXPECT_EQ(line, "gre10,20");
}

TEST(TextEdit, FollowsATextThatOthersReplace) {
    std::string line = "a long text";
    TextEdit edit;
    edit.press(line, Key::Left, plain);
    line = "ü";  // shorter than before, so the caret is beyond its end
    edit.insert(line, "x");
    EXPECT_EQ(line, "üx");
}

TEST(TextEdit, ReplacesWhatIsSelected) {
    constexpr platform::Modifiers shift{.shift = true};
    std::string line = "LINE größe";
    TextEdit edit;
    // A new TextEdit has its caret at the end of the text, so this selects the last word.
    edit.press(line, Key::Left, {.ctrl = true, .shift = true});
    EXPECT_EQ(edit.selected(line), "größe");
    edit.insert(line, "5");
    EXPECT_EQ(line, "LINE 5");
    // The caret is at 4, the end of this selection, so Shift with Left shrinks it from "LINE" to
    // "LIN".
    edit.select(0, 4);
    edit.press(line, Key::Left, shift);
    EXPECT_EQ(edit.selected(line), "LIN");
    edit.press(line, Key::Delete, plain);
    EXPECT_EQ(line, "E 5");
    edit.select_all();
    edit.press(line, Key::Backspace, plain);
    EXPECT_EQ(line, "");
}

TEST(TextEdit, TakesBackWordsAndRunsOfDeletedLetters) {
    std::string text = "Door";
    TextEdit edit;
    for (const char* letter : {" ", "3", "0", " ", "c", "m"}) edit.insert(text, letter);
    edit.paste(text, " high");
    for (int i = 0; i < 3; ++i) edit.press(text, Key::Backspace, plain);
    EXPECT_EQ(text, "Door 30 cm h");
    // A space ends a step, so typing made the steps " ", "30 " and "cm". The pasted text is a step
    // of its own, and the three deleted letters are one together.
    const std::vector<std::string> before{"Door 30 cm high", "Door 30 cm", "Door 30 ", "Door ",
                                          "Door"};
    for (const std::string& expected : before) {
        edit.undo(text);
        EXPECT_EQ(text, expected);
    }
    // Four of the five steps come back. The deletion is left over, and the insertion below must
    // discard it.
    for (int i = 0; i < 4; ++i) edit.redo(text);
    EXPECT_EQ(text, "Door 30 cm high");
    edit.press(text, Key::Home, plain);
    edit.insert(text, "A ");
    edit.redo(text);  // there is nothing to redo
    EXPECT_EQ(text, "A Door 30 cm high");
}

TEST(TextEdit, TakesLinesFromElsewhere) {
    const struct {
        std::string_view pasted, lines, line;
    } cases[]{{"One\r\ntwo\rthree\n", "One\ntwo\nthree\n", "One two three"},
              {"One\u2028two\u2029\u0085three", "One\ntwo\n\nthree", "One two  three"},
              {"1\t2\x01\x7F", "1\t2", "1 2"}};
    for (const auto& c : cases) {
        EXPECT_EQ(as_typed(c.pasted, true), c.lines);
        EXPECT_EQ(as_typed(c.pasted, false), c.line);
    }
}

}  // namespace
}  // namespace quv::ui
