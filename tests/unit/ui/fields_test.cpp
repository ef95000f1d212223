/*
 * Draws a few fields in a panel or dialog and lets a simulated user press, type, paste and drag in
 * them. The function given to SimulatedUser describes the whole interface and runs again whenever
 * it is drawn, so the tests can steer it through captured variables. Unless a field returns each
 * change, leaving it only ends the typing, and the variable gets the text when the next look draws
 * the field again. leave_field(true) gives up the typed text instead.
 */
#include "ui/toolkit/fields.h"

#include <imgui.h>

#include "simulated_user.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

using namespace platform;

TEST(Fields, GiveBackTheirTextOnceSomebodyIsDone) {
    std::string name = "Plan";
    int changes = 0;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        changes += field("Name", name);
    });
    const auto types_anew = [&](std::string text) {
        user.press("Name");
        user.does(KeyPress{Key::A, {.ctrl = true}});
        user.does(KeyRelease{Key::A});
        user.types(std::move(text));
    };
    types_anew("Floor");
    EXPECT_EQ(name, "Plan");
    name = "from outside";  // a change by the program must not disturb the typing
    user.look();
    EXPECT_EQ(SimulatedUser::sees(), "field \"Name\" = \"Floor\"\n");
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(name, "Floor");

    types_anew("dropped");
    user.toolkit().leave_field(true);
    user.look();
    EXPECT_EQ(name, "Floor");

    types_anew("Floor");  // the same text as before, so this doesn't count as a change
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(changes, 1);
}

TEST(Fields, GiveBackEveryLetter) {
    std::string text;
    // The loops below switch lines between 1 and 3, which turns the same field from a single line
    // into several.
    int lines = 1, changes = 0;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        changes += field("Text", text, {.width = 200, .lines = lines});
    });
    const auto edit = [&](const std::vector<Event>& events) {
        user.look();
        user.press("Text");
        for (const Event& event : events) user.does(event);
        user.toolkit().leave_field();
        user.look();
    };
    const std::string rare = "𠮷田 😀\tDoor\r\n3\xEF\xA3\xBF S:\\Plans";
    for (lines = 1; lines <= 3; lines += 2) {
        text = rare;
        changes = 0;
        // The letter is typed and removed again, so the text counts as unchanged. Even the
        // single-line field must give back the tab and the line break, although it would replace
        // them in pasted text.
        edit({KeyPress{Key::End}, Typed{"x"}, KeyPress{Key::Backspace}});
        EXPECT_EQ(changes, 0);
        edit({KeyPress{Key::Home, {.ctrl = true}}, KeyPress{Key::Delete}, Typed{"吉"}});
        // The first letter takes four bytes in UTF-8, so the rest of the text starts at byte 4.
        EXPECT_EQ(text, "吉" + rare.substr(4));
    }
    struct Case {
        std::string pasted, in_line, in_lines;
    };
    // Pasted text is adapted to the field. A single line turns a tab or a line break into a blank
    // and drops a line break at the end. Several lines keep the tab and turn \r\n or a lone \r
    // into \n. In both, characters such as \x01 vanish, and a byte that isn't UTF-8 becomes
    // U+FFFD.
    const Case cases[]{
        {"𠮷田\t3 pieces", "𠮷田 3 pieces", "𠮷田\t3 pieces"},
        {"Door\r\n3 pieces\n", "Door 3 pieces", "Door\n3 pieces\n"},
        {"a\x01\rb\x7F\xFF", "a b\uFFFD", "a\nb\uFFFD"},
        {"", "old", "old"},  // the clipboard contains objects, but no text
    };
    for (const Case& c : cases) {
        for (lines = 1; lines <= 3; lines += 2) {
            text = "old";
            user.window().set_clipboard(c.pasted);
            edit({KeyPress{Key::A, {.ctrl = true}}, KeyPress{Key::V, {.ctrl = true}}});
            EXPECT_EQ(text, lines == 1 ? c.in_line : c.in_lines);
        }
    }
}

TEST(Fields, GoOnWithWhatIsTypedBesideThem) {
    std::string name = "Plan", other;
    bool takes_unclaimed_typing = true;
    SimulatedUser user([&] {
        const Modal modal("Save", 300);
        // Pressing plain text opens no field, so what is typed afterwards belongs to nobody until
        // a field claims it.
        text("Beside");
        field("Other", other);
        field("Name", name, {.takes_unclaimed_typing = takes_unclaimed_typing});
    });
    const auto type_beside = [&](std::string letters) {
        user.press("Beside");
        user.types(std::move(letters));
        user.toolkit().leave_field();
        user.look();
    };
    type_beside(" B");
    EXPECT_EQ(name, "Plan B");
    takes_unclaimed_typing = false;
    type_beside("lost");
    EXPECT_EQ(name, "Plan B");
    takes_unclaimed_typing = true;
    user.press("Other");
    user.types("its own");
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(name + "|" + other, "Plan B|its own");
}

TEST(Fields, KeepWhatIsNoNumber) {
    double spacing = 10;
    int accepted = 0;
    SimulatedUser user([&] {
        const Modal modal("Grid");
        number("Spacing", spacing, {.drag = 0.1});
        accepted += ok_cancel() == Answer::Ok;
    });
    struct Case {
        std::string_view typed, seen;
        double spacing;
        int accepted;
    };
    // The cases build on each other. OK is refused while the field holds 2,5 or wide, which stay
    // visible as typed, and spacing remains 10. With 2.5 the dialog accepts for the first time.
    const Case cases[]{
        {"2,5", "field \"Spacing\" = \"2,5\"", 10, 0},
        {"wide", "field \"Spacing\" = \"wide\"", 10, 0},
        {"2.5", "field \"Spacing\" = \"2.5\"", 2.5, 1},
    };
    for (const Case& c : cases) {
        user.press("Spacing");
        user.does(KeyPress{Key::A, {.ctrl = true}});
        user.types(std::string(c.typed));
        user.toolkit().leave_field();
        user.look();
        EXPECT_NE(SimulatedUser::sees().find(c.seen), std::string::npos) << SimulatedUser::sees();
        user.press("OK");
        EXPECT_EQ(spacing, c.spacing);
        EXPECT_EQ(accepted, c.accepted);
    }
}

TEST(Fields, TakeAMillionLetters) {
    const std::string letters(1'000'000, 'x');
    std::string text;
    int lines = 1;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        field("Text", text, {.width = 200, .returns_each_change = true, .lines = lines});
    });
    user.window().set_clipboard(letters);
    for (lines = 1; lines <= 3; lines += 2) {
        user.press("Text");
        user.does(KeyPress{Key::A, {.ctrl = true}});
        user.does(KeyPress{Key::V, {.ctrl = true}});
        user.types("y");
        EXPECT_EQ(text, letters + "y");
        // Dear ImGui uses four vertices for a letter, so drawing all of them would take about four
        // million. The limit holds only if little more than the visible part is drawn.
        EXPECT_LT(ImGui::GetIO().MetricsRenderVertices, 10'000);
        user.toolkit().leave_field();
        user.look();
    }
}

TEST(Fields, KnowWhatEndsThem) {
    std::string name, lines;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        field("Name", name, {.width = 200});
        field("Lines", lines, {.width = 200, .lines = 3});
    });
    EXPECT_EQ(for_field(KeyPress{Key::Enter}), ForField::No);
    struct Case {
        Event event;
        ForField in_name, in_lines;
    };
    // Enter belongs to the text where a field has several lines, so that one needs Ctrl+Enter to
    // end. The answer for the button depends on the pointer, which still rests on the pressed
    // field during these cases.
    const Case cases[]{
        {KeyPress{Key::A}, ForField::Types, ForField::Types},
        {KeyPress{Key::V, {.ctrl = true}}, ForField::Types, ForField::Types},
        {KeyPress{Key::S, {.ctrl = true}}, ForField::Ends, ForField::Ends},
        {KeyPress{Key::B, {.ctrl = true}}, ForField::Types, ForField::Types},
        {KeyPress{Key::F8}, ForField::Ends, ForField::Ends},
        {KeyPress{Key::Tab}, ForField::Ends, ForField::Ends},
        {KeyPress{Key::Enter}, ForField::EndsOnly, ForField::Types},
        {KeyPress{Key::Enter, {.ctrl = true}}, ForField::EndsOnly, ForField::EndsOnly},
        {PointerButton{Button::Left, true}, ForField::Types, ForField::Types},
        {Wheel{0, 1}, ForField::No, ForField::No},
        {CloseRequest{}, ForField::Ends, ForField::Ends},
    };
    // The cases of a round run while one field stays open, so asking for_field must not itself
    // close it.
    for (const bool in_lines : {false, true}) {
        user.press(in_lines ? "Lines" : "Name");
        for (const Case& c : cases)
            EXPECT_EQ(for_field(c.event), in_lines ? c.in_lines : c.in_name)
                << "case " << &c - cases;
    }
    user.does(PointerMove{900, 700});
    EXPECT_EQ(for_field(PointerButton{Button::Left, true}), ForField::Ends);
}

TEST(Fields, ANumberKeepsItsLimitsOnlyWhereItIsEntered) {
    // 500 lies above the limit of 10, but is shown and kept as long as nobody enters another
    // number.
    double scale = 500;
    int rows = 3;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        number("Scale", scale, {.least = 0.1, .most = 10, .unit = "%"});
        number("Rows", rows, {.least = 1, .most = 400});
    });
    EXPECT_EQ(SimulatedUser::sees(), "field \"Scale\" = \"500%\"\nfield \"Rows\" = \"3\"\n");
    struct Case {
        std::string typed;
        double scale;
    };
    // The value carries over from case to case. What is no number keeps the old one, as x keeps
    // 500 and the empty text keeps 10. Numbers beyond the limits move to the nearest limit: 99 to
    // 10, and -1 to 0.1.
    for (const Case& c : {Case{"x", 500}, Case{"2.5", 2.5}, Case{" 3 % ", 3}, Case{"99", 10},
                          Case{"", 10}, Case{"-1", 0.1}}) {
        user.press("Scale");  // selects the whole number
        user.does(KeyPress{Key::Delete});
        user.does(KeyRelease{Key::Delete});
        user.types(c.typed);
        user.toolkit().leave_field();
        user.look();
        EXPECT_EQ(scale, c.scale) << c.typed;
    }
    user.press("Rows");
    // Cutting off the fraction would give 2.
    user.types("2.6");
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(rows, 3);
}

TEST(Fields, ADraggedNumberIsOneRunAndEscapeTakesItBack) {
    double height = 2.5;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        number("Height", height, {.drag = 0.05, .width = 100});
    });
    const ScreenPoint at = visible_widgets()[0].place.center();
    user.holds(at);
    // At 0.05 for each pixel, 10 pixels add 0.5 to 2.5, and 20 pixels add 1.
    user.does(PointerMove{at.x + 10, at.y});
    EXPECT_EQ(height, 3);
    // The run stays the same during the drag, which lets its many changes be told from later ones.
    // The number typed at the end belongs to another run.
    const EditRun run = run_of_changes();
    user.does(PointerMove{at.x + 20, at.y});
    EXPECT_EQ(height, 3.5);
    EXPECT_TRUE(run_of_changes() == run);
    user.toolkit().leave_field(true);
    user.look();
    EXPECT_EQ(height, 2.5);
    user.lets_go();
    user.click(at);  // a click without a drag opens the field
    user.types("7");
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(height, 7);
    EXPECT_FALSE(run_of_changes() == run);
}

}  // namespace
}  // namespace quv::ui
