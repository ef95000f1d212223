/*
 * Feeds typed text, key presses and pointer events to a complete program whose window exists only
 * in memory, and compares the drawing, the log and the command line with what a user should get.
 * The fixture's tests start commands directly or by events, let does run frames until none is due,
 * and then look at the result. Pasting goes through the window's clipboard, which has to be filled
 * before Ctrl+V. SmallWindow and SecondProgram build their own programs, as they need several
 * window sizes or two programs in turn.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "app/input/command_line.h"
#include "app/interface/interface_options.h"
#include "app/sheets/sheets.h"
#include "base/json.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/widget_notes.h"

// Checks what happens to typed and pasted text while no field has the keyboard focus.
namespace quv::ui {
namespace {

using namespace platform;

struct CommandLine : testing::Test {
    MemoryWindow window;
    Program program{window};
    App& app = program.app();

    void does(std::vector<Event> events) {
        program.take(std::move(events));
        while (program.frame_is_due()) program.frame();
    }
    // Looks in the space that is active at the moment. The result of the cast isn't checked, so
    // the index has to belong to an entity of this shape.
    template <class Shape>
    const Shape& shape(std::size_t index) {
        return *app.space().doc.entity(index)->as<Shape>();
    }
};

TEST_F(CommandLine, TakesTheDecimalKeyOfEveryLayoutAsAPoint) {
    // The flag marks the comma as the decimal key. Where a number is awaited, the three inputs
    // give 17.5. Where free text is awaited, the comma stays as the layout wrote it.
    const Typed german{",", true};
    app.start("CIRCLE", {P{0, 0}});
    does({Typed{"17"}, german, Typed{"5"}, KeyPress{Key::Enter}});
    EXPECT_EQ(shape<Circle>(0).r, 17.5);
    app.start("TEXT", {P{0, 0}, 5.0, 0.0});
    does({Typed{"17"}, german, Typed{"5"}, KeyPress{Key::Enter}});
    EXPECT_EQ(shape<Text>(1).s.view(), "17,5");
}

TEST_F(CommandLine, OnePasteIsOneStepUntilTheSheetChanges) {
    const auto paste = [&](std::string lines) {
        window.set_clipboard(std::move(lines));
        does({Typed{"C"}, KeyPress{Key::V, {.ctrl = true}}});
    };
    const auto press = [&](Key key) { does({KeyPress{key, {.ctrl = true}}}); };
    const auto count = [&] { return app.drawing().model.doc.entities.live_count(); };
    app.start("CIRCLE", {P{0, 0}, 5.0});
    std::string circles;
    // Each round ends with a C that the line break of the next round enters, just as the first
    // line break enters the typed C. With the circle from before the paste, the 300 from this loop
    // and the one at 0,9, there are 302.
    for (int i = 0; i < 300; ++i) circles += "\n" + std::to_string(i) + ",0\n1\nC";
    paste(circles + "\n0,9\n1\nM\nALL\n0,0\n0,50\n");
    EXPECT_EQ(count(), 302u);
    press(Key::Z);
    EXPECT_EQ(count(), 1u);
    press(Key::Y);
    EXPECT_EQ(count(), 302u);
    // The pasted M moves everything by 50 upwards, so the last circle goes from 0,9 to 0,59. Redo
    // has to repeat this move too.
    EXPECT_EQ(shape<Circle>(301).c, (P{0, 59}));
    EXPECT_EQ(app.log.back().text, "Redo pasted commands");

    const std::string on_sheet = "LAYOUT\nS\nLayout1\nC\n5,5\n1\nLAYOUT\nS\nModel\n";
    paste("\n1,1\n1\n" + on_sheet + "C\n2,2\n1\n" + on_sheet);
    const auto& steps = app.drawing().steps.undo;
    EXPECT_EQ(count(), 304u);
    // The first circle and the long paste are one step each. The second paste adds four, one for
    // each stretch between changes of the sheet: model, Layout1, model, Layout1.
    EXPECT_EQ(steps.size(), 6u);
    press(Key::Z);
    EXPECT_EQ(app.log.back().text, "Undo CIRCLE on Layout1");
    press(Key::Z);
    EXPECT_EQ(count(), 303u);
}

/// UNDO must take back PURGE before ERASE. Otherwise, the block reference would be restored without
/// its block.
TEST_F(CommandLine, UndoTakesBackTheLastLinesOfAPasteFirst) {
    app.start("LAYOUT|Set|Layout1");
    app.start("CIRCLE|50,60|5");
    app.start("BLOCK|Mark|50,60|ALL");
    app.start("MODEL");
    // The empty line ends L. The paste then changes the model, the sheet and the model again,
    // which makes PURGE a step of its own after ERASE.
    window.set_clipboard("L\n0,0\n10,0\n\nLAYOUT\nSet\nLayout1\nERASE\nALL\nMODEL\nPURGE\nAll\n");
    const KeyPress undo{Key::Z, {.ctrl = true}};
    const Document& drawing = app.drawing().model.doc;
    const auto references = [&] { return drawing.layouts[0].entities.live_count(); };
    does({KeyPress{Key::V, {.ctrl = true}}});
    EXPECT_EQ(references(), 0u);
    EXPECT_FALSE(drawing.blocks.find("Mark"));
    does({undo});
    EXPECT_EQ(references(), 0u);
    EXPECT_TRUE(drawing.blocks.find("Mark"));
    does({undo});
    EXPECT_EQ(references(), 1u);
}

TEST_F(CommandLine, TakesColumnsOfASpreadsheetForPoints) {
    app.start("PLINE");
    window.set_clipboard("0\t0\r\n10\t5\r\n20\t-3.5\t0\r\n");
    does({KeyPress{Key::V, {.ctrl = true}}});
    EXPECT_EQ(shape<Pline>(0).pts.copy(), (std::vector<P>{{0, 0}, {10, 5}, {20, -3.5}}));
}

TEST_F(CommandLine, UndoOnlyDropsTheWindowThatIsDragged) {
    app.start("CIRCLE", {P{150, 100}, 5.0});
    const auto at = [&](P point) {
        const ScreenPoint place = app.space().view.world_to_screen(point);
        return PointerMove{place.x, place.y};
    };
    const KeyPress undo{Key::Z, {.ctrl = true}};
    // The window is dragged from 140,90 to 160,110, around a circle that spans 145 to 155 and 95
    // to 105. If it survived the undo, letting go of the button would select the circle.
    does({at({140, 90})});
    does({PointerButton{Button::Left, true}});
    does({at({160, 110})});
    does({undo});
    does({at({161, 110}), PointerButton{Button::Left, false}});
    EXPECT_TRUE(app.space().selection.empty());
    EXPECT_EQ(app.space().doc.entities.live_count(), 1u);
    does({undo});
    EXPECT_EQ(app.space().doc.entities.live_count(), 0u);
}

/// The last pasted line may start a command that goes on after the paste. What the user then types
/// belongs to the same undo step. The circle that was drawn before the paste doesn't.
TEST_F(CommandLine, APastedLineCanGoOn) {
    app.start("CIRCLE", {P{0, 0}, 5.0});
    window.set_clipboard("IRCLE\n9,9\n1\nL\n0,0\n1,1\n");
    does({Typed{"C"}, KeyPress{Key::V, {.ctrl = true}}, Typed{"5,5"}, KeyPress{Key::Enter},
          KeyPress{Key::Z, {.ctrl = true}}});
    EXPECT_EQ(app.space().doc.entities.live_count(), 1u);
}

TEST_F(CommandLine, StopsPastingAtALineThatIsRefused) {
    app.start("PLINE");
    window.set_clipboard("0,0\r\n10,0\r\n10,10,5\r\n0,10\r\n0,5\r\n");
    does({KeyPress{Key::V, {.ctrl = true}}});
    EXPECT_EQ(shape<Pline>(0).pts.size(), 2u);
    EXPECT_EQ(app.log.back().text,
              "Pasting stopped at line 3: \"10,10,5\". 3 lines were not entered.");
    EXPECT_EQ(app.command_line->input, "");

    app.cancel();
    window.set_clipboard("CLE\n50,50\n5\nCIRKEL\n70,70\n5");
    does({Typed{"CIR"}, KeyPress{Key::V, {.ctrl = true}}});
    EXPECT_EQ(shape<Circle>(1).r, 5);
    EXPECT_EQ(app.log.back().text,
              "Pasting stopped at line 4: \"CIRKEL\". 3 lines were not entered.");
}

/// A blank in pasted text must not count as Enter. Otherwise, a pasted sentence would start
/// commands.
TEST_F(CommandLine, PastesTextAlsoWhileNothingIsTyped) {
    const auto paste = [&](std::string text) {
        window.set_clipboard(std::move(text));
        does({KeyPress{Key::V, {.ctrl = true}}});
    };
    paste("CIRCLE\n50,50\n5\nL\n0,0\n10,0\n\n");
    EXPECT_EQ(shape<Circle>(0).r, 5);
    EXPECT_EQ(shape<Line>(1).b, (P{10, 0}));
    EXPECT_FALSE(app.active);
    does({KeyPress{Key::Z, {.ctrl = true}}});
    EXPECT_EQ(app.space().doc.entities.live_count(), 0u);

    paste("C is a letter");
    EXPECT_EQ(app.command_line->input, "C is a letter");
    paste("\nL\n");
    EXPECT_FALSE(app.active);
    EXPECT_EQ(app.log.back().text, "Pasting stopped at line 1: \"\". 2 lines were not entered.");

    // If the clipboard has no text, Ctrl+V pastes the objects that were last copied in this
    // program.
    app.start("CIRCLE", {P{0, 0}, 5.0});
    app.start("SELECTALL");
    app.start("COPYCLIP");
    paste("");
    ASSERT_TRUE(app.active);
    EXPECT_EQ(app.active->name, "PASTECLIP");
}

TEST_F(CommandLine, TakesABlankAsEnterWhereverNoFreeTextIsAskedFor) {
    app.edit("", [](EditContext& edit) {
        edit.set_setting("units", Json{{"insertion", "in"}, {"format", "architectural"}});
    });
    // The drawing unit is the inch, so 24' is 288 and 16' is 192. The C closes the outline with a
    // fourth line back to the origin.
    does({Typed{"L 0,0 24',0 24',16' 0,16' C "}});
    EXPECT_EQ(shape<Line>(1).b, (P{288, 192}));
    EXPECT_EQ(shape<Line>(3).b, (P{}));
    // The blank at the end of each text enters the last answer. DONUT goes on asking for centers,
    // so it needs a second blank to end.
    const std::string_view others[]{"DONUT 1' 2' 10,10  ", "SCALE all 0,0 1/2 ", "PICKSTYLE 0 ",
                                    "GEOGRAPHICLOCATION 47.07 15.44 10,10 "};
    for (const std::string_view typed : others) {
        does({Typed{std::string(typed)}});
        EXPECT_FALSE(app.active) << typed;
    }
    EXPECT_EQ(app.log.back().text, "Geographic reference saved.");
}

/// Whether a widget of another window covers the widget with this label.
bool is_covered(std::string_view label) {
    const auto widgets = visible_widgets();
    const auto found = std::ranges::find(widgets, label, &Widget::label);
    // A missing widget counts as covered, so the tests also fail when the program doesn't show it
    // at all.
    if (found == widgets.end()) return true;
    const ScreenRect& place = found->place;
    return std::ranges::any_of(widgets, [&](const Widget& other) {
        const ScreenRect& at = other.place;
        return !other.hidden && other.window != found->window && at.left < place.right &&
               place.left < at.right && at.top < place.bottom && place.top < at.bottom;
    });
}

TEST(SmallWindow, KeepsTheCommandLineAndTheViewInSight) {
    for (const Window::Size size : {Window::Size{911, 500}, {960, 521}, {683, 365}}) {
        MemoryWindow window(size);
        Program program(window);
        App& app = program.app();
        app.interface->turn(interface_option::quick_properties, true);
        app.start("DIMLINEAR", {P{0, 0}, P{40, 0}, P{0, 10}});
        app.space().selection.set({0});
        const auto look = [&] {
            program.take({Wheel{}});
            while (program.frame_is_due()) program.frame();
        };
        look();
        EXPECT_FALSE(is_covered("Command line")) << size.width;
        app.interface->log_shown = true;
        app.space().selection.clear();
        app.start("HELP");
        look();
        EXPECT_FALSE(is_covered("[–]")) << size.width;
        sheets::activate_layout(app, app.drawing().model.doc.layouts[0].number);
        app.start("MSPACE");
        look();
        EXPECT_FALSE(is_covered("MODEL")) << "which leads back to the sheet, " << size.width;
    }
}

TEST(SecondProgram, TypesIntoNoFieldOfTheFirst) {
    MemoryWindow window;
    // Both programs use the same window, and the first is destroyed with a field still open. The
    // second must nevertheless take l and Enter as a command, so no focus may be left over.
    for (const char* run : {"first", "second"}) {
        Program program(window);
        const auto does = [&](std::vector<Event> events) {
            program.take(std::move(events));
            while (program.frame_is_due()) program.frame();
        };
        does({Typed{"l"}, KeyPress{Key::Enter}});
        EXPECT_TRUE(program.app().active) << run;
        program.app().cancel();
        program.app().start("DIMSTYLE");
        program.frame();
        does(std::vector<Event>(3, KeyPress{Key::Tab}));
        EXPECT_TRUE(field_is_open()) << run;
    }
}

}  // namespace
}  // namespace quv::ui
