/*
 * Tests the field for text of several lines within the whole program, from key events to the
 * answer a command receives. The fixture starts a command that asks for two notes, and each answer
 * lands in a vector. Events go in as batches, and frames run until none is due, so a test can
 * check the field or the notes right afterwards.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

namespace quv::ui {
namespace {

using namespace platform;

/// A command that asks twice for a note of several lines.
Conversation write_notes(std::vector<std::string>& notes) {
    // The first note begins with a given text and the second one is empty, which shows whether
    // anything of the first stays in the field.
    for (const char* first : {"Dear", ""}) {
        Prompt next = ask::text("Write a note:");
        next.edit_text = first;
        notes.push_back((co_await next).text());
    }
}

struct TextEditor : testing::Test {
    // Runs after all members exist, so the command may refer to notes, although that is declared
    // below program.
    TextEditor() { program.app().start("NOTE", write_notes(notes)); }

    // Hands over the events together, without frames between them. At least one frame follows, so
    // an empty list simply shows the current state.
    void does(std::initializer_list<Event> events) {
        program.take(events);
        do program.frame();
        while (program.frame_is_due());
    }
    void key(Key key, Modifiers mods = {}) { does({KeyPress{key, mods}, KeyRelease{key, {}}}); }
    // Returns the text of the first visible field.
    static std::string content() {
        for (const Widget& widget : visible_widgets()) {
            if (widget.kind == Widget::Field) return widget.state;
        }
        return "no field";
    }

    MemoryWindow window;
    Program program{window};
    std::vector<std::string> notes;
};

TEST_F(TextEditor, EnterMakesALineAndCtrlEnterFinishes) {
    does({});
    EXPECT_EQ(content(), "Dear");
    key(Key::End);
    key(Key::Enter);
    // The spaces before "John" belong to the note. The one after it and the empty last line are
    // missing from the answer.
    does({Typed{"  John "}});
    key(Key::Enter);
    key(Key::Enter, {.ctrl = true});
    EXPECT_EQ(notes, std::vector<std::string>{"Dear\n  John"});
    EXPECT_EQ(content(), "");  // the field for the next note is empty
    does({Typed{"x"}});
    EXPECT_EQ(content(), "x");
    key(Key::Enter, {.ctrl = true});

    program.app().start("NOTE", write_notes(notes));
    does({});
    key(Key::Enter, {.ctrl = true});
    EXPECT_EQ(notes, (std::vector<std::string>{"Dear\n  John", "x", "Dear"}));
}

TEST_F(TextEditor, TakesWhatWasTypedJustBeforeCtrl) {
    does({});
    // Key::None with ctrl is the Ctrl key itself going down. All of this arrives before the next
    // frame, and " John" must still be part of the note.
    does({Typed{" John"}, KeyPress{Key::None, {.ctrl = true}}, KeyPress{Key::Enter, {.ctrl = true}},
          KeyRelease{Key::Enter, {.ctrl = true}}, KeyRelease{Key::None, {}}});
    EXPECT_EQ(notes, std::vector<std::string>{"Dear John"});
}

TEST_F(TextEditor, GoesOnWithWhatIsTypedAfterAClickBesideTheText) {
    does({});
    does(
        {PointerMove{5, 5}, PointerButton{Button::Left, true}, PointerButton{Button::Left, false}});
    // The space bar arrives both as a key and as text, but must write a single space.
    does({KeyPress{Key::Space}, Typed{" "}, KeyRelease{Key::Space}, Typed{"John"}});
    EXPECT_EQ(content(), "Dear John");
}

TEST_F(TextEditor, EscapeCancelsTheCommandFromWithinTheField) {
    does({});
    key(Key::Escape);
    EXPECT_FALSE(program.app().active);
    EXPECT_EQ(program.app().log.back().text, "*Cancel*");
    EXPECT_NE(content(), "Dear");
}

}  // namespace
}  // namespace quv::ui
