/*
 * Moves through dialogs, panels and menus by Tab, arrows, Enter and Space, and checks what each
 * key reaches. A call of look with one of these keys draws the interface with that key pressed,
 * and the widgets answer while they are drawn. Their order in the function given to SimulatedUser
 * is therefore also the order in which Tab visits them. Where a test types, it leaves the field
 * and looks once more before an Enter that is to use the text.
 */
#include "ui/toolkit/focus.h"

#include "simulated_user.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

TEST(Focus, TabMovesThroughADialogAndEnterAndSpacePress) {
    std::string answer, name;
    bool on = false;
    SimulatedUser user([&] {
        const Modal modal("Question");
        if (button("Save", {.style = ButtonLook::Main})) answer = "Save";
        if (button("Don't save")) answer = "Don't save";
        toggle("Always", on);
        field("Name", name);
        button("Off", {.enabled = false});
    });
    user.look({.enter = true});
    EXPECT_EQ(answer, "Save");
    user.look({.tab = 1});  // skips the main button, as Enter presses it anyway
    user.look({.enter = true});
    EXPECT_EQ(answer, "Don't save");
    user.look({.tab = 1});
    user.look({.space = true});
    EXPECT_TRUE(on);
    user.look({.tab = 1});
    user.types("typed");
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(name, "typed");
    user.look({.enter = true});  // in a field, Enter presses the main button
    EXPECT_EQ(answer, "Save");
    // Tab goes round from the name to the start of the dialog, and the two steps back lead to
    // Always, which Enter switches off. Without the way round, they would end at the button before
    // it.
    user.look({.tab = 1});
    user.look({.tab = -1});
    user.look({.tab = -1});
    user.look({.enter = true});
    EXPECT_FALSE(on);
}

TEST(Focus, EnterTakesAnOptionAndThenTheMainButton) {
    std::string format = "PDF", plotted;
    SimulatedUser user([&] {
        const Modal modal("Plot");
        for (const char* each : {"PDF", "SVG"})
            if (option(each, format == each)) format = each;
        if (button("Plot", {.style = ButtonLook::Main})) plotted = format;
    });
    user.look({.tab = 1});
    user.look({.tab = 1});
    user.look({.enter = true});
    EXPECT_EQ(format, "SVG");
    EXPECT_EQ(plotted, "");
    // SVG is already chosen, so this Enter goes on to the main button.
    user.look({.enter = true});
    EXPECT_EQ(plotted, "SVG");
}

TEST(Focus, BesideDialogsTabLeadsFromFieldToField) {
    std::string radius = "5", center;
    int pressed = 0;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        field("Radius", radius, {.selects_all = true});
        pressed += button("Pick");
        field("Center", center);
    });
    user.press("Radius");
    user.types("7");
    // This has to be asked for before the field is left. Center then opens next, past the button
    // between the two fields.
    go_on_after_field(1);
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(radius, "7");
    user.types("1,2");
    user.toolkit().leave_field();
    user.look({.enter = true});  // the command line gets this Enter
    EXPECT_EQ(center, "1,2");
    EXPECT_EQ(pressed, 0);
}

TEST(Focus, ArrowsLeadThroughTheListOfADialogWhileOneTypes) {
    const std::vector<std::string> files{"a", "b", "c", "d"};
    std::string name = "b", opened;
    SimulatedUser user([&] {
        const Modal modal("Open");
        if (button("Up")) opened = "..";
        for (const std::string& file : files) {
            list_row(file, file == name);
            // The question is about the row drawn just before, so no other widget may come between
            // the two calls.
            if (is_reached()) name = file;
        }
        field("Name", name, {.returns_each_change = true});
        if (button("Open", {.style = ButtonLook::Main})) opened = name;
    });
    const auto open = [&] {
        user.toolkit().leave_field();
        user.look();
        user.look({.enter = true});
        return opened;
    };
    user.press("Name");
    user.look({.down = 1});
    EXPECT_EQ(open(), "c");
    user.press("Name");
    // The first call stops at d, the last file, however far it is told to go. One step back is c.
    user.look({.down = 10});
    user.look({.down = -1});
    EXPECT_EQ(name, "c");
    user.types("x");  // replaces the name that came from the list
    EXPECT_EQ(open(), "x");
    // No file is called x, so the arrow starts at the top of the list.
    user.look({.down = 1});
    EXPECT_EQ(name, "a");
    user.look({.down = 1});
    user.look({.tab = -1});  // skips the other rows of the list
    user.look({.space = true});
    EXPECT_EQ(opened, "..");
    // Tab returns to the chosen row, b, rather than to the first one.
    user.look({.tab = 1});
    EXPECT_EQ(name, "b");
}

TEST(Focus, ArrowsChooseFromAnOpenMenu) {
    const std::vector<std::string> fonts{"Arial", "Romans", "Simplex"};
    std::string font = "Arial";
    SimulatedUser user([&] {
        const Modal modal("Style");
        if (const auto row = choice("Font", font, fonts)) font = fonts[*row];
    });
    user.look({.tab = 1});
    // The first arrow only opens the menu, with Arial still chosen.
    user.look({.down = 1});
    EXPECT_TRUE(menu_is_open());
    user.look({.down = 1});  // moves on from the present choice
    user.look({.enter = true});
    EXPECT_EQ(font, "Romans");
    EXPECT_FALSE(menu_is_open());
}

}  // namespace
}  // namespace quv::ui
