/*
 * Edits strings through a LineEdit with keys, insertions and caret positions. The caller owns the
 * string and passes it to each call, while the LineEdit keeps only the caret and the selection, so
 * the two can get out of step.
 */
#include "ui/toolkit/line_edit.h"

#include <gtest/gtest.h>

namespace quv::ui {
namespace {

using platform::Key;

constexpr platform::Modifiers plain{}, ctrl{.ctrl = true};

TEST(LineEdit, MovesAndDeletesWholeCharactersAndWords) {
    std::string line;
    LineEdit edit;
    edit.insert(line, "größe 10,20");
    edit.press(line, Key::Left, ctrl);
    edit.press(line, Key::Backspace, plain);
    EXPECT_EQ(line, "größe10,20");
    edit.press(line, Key::Home, plain);
    // Three presses pass "grö", which is four bytes in UTF-8. Delete must then remove both bytes
    // of "ß".
    for (int i = 0; i < 3; ++i) edit.press(line, Key::Right, plain);
    edit.press(line, Key::Delete, plain);
    EXPECT_EQ(line, "gröe10,20");
    edit.press(line, Key::Backspace, plain);
    EXPECT_EQ(line, "gre10,20");
}

TEST(LineEdit, FollowsATextThatOthersReplace) {
    std::string line = "a long text";
    LineEdit edit;
    edit.press(line, Key::Left, plain);
    line = "ü";  // shorter than the caret's place
    edit.insert(line, "x");
    EXPECT_EQ(line, "üx");
}

TEST(LineEdit, ReplacesWhatIsSelected) {
    constexpr platform::Modifiers shift{.shift = true};
    std::string line = "LINE größe";
    LineEdit edit;
    edit.press(line, Key::Left, {.ctrl = true, .shift = true});
    EXPECT_EQ(edit.selected(line), "größe");
    edit.insert(line, "5");
    EXPECT_EQ(line, "LINE 5");
    edit.point_at(0, false);
    edit.point_at(4, true);
    // Shift+Left moves only the caret end of the selection, so "LINE" shrinks to "LIN" and its
    // start stays at 0.
    edit.press(line, Key::Left, shift);
    EXPECT_EQ(edit.selected(line), "LIN");
    edit.press(line, Key::Delete, plain);
    EXPECT_EQ(line, "E 5");
    edit.select_all();
    edit.press(line, Key::Backspace, plain);
    EXPECT_EQ(line, "");
}

}  // namespace
}  // namespace quv::ui
