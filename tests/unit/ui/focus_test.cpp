#include "ui/toolkit/focus.h"

#include "person.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

TEST(Focus, TabMovesThroughADialogAndEnterAndSpacePress) {
    std::string answer, name;
    bool on = false;
    Person person([&] {
        const Modal modal("Question");
        if (button("Save", {.style = ButtonLook::Main})) answer = "Save";
        if (button("Don't save")) answer = "Don't save";
        toggle("Always", on);
        field("Name", name);
        button("Off", {.enabled = false});
    });
    person.look({.enter = true});
    EXPECT_EQ(answer, "Save");
    person.look({.tab = 1});  // skips the main button, as Enter presses it anyway
    person.look({.enter = true});
    EXPECT_EQ(answer, "Don't save");
    person.look({.tab = 1});
    person.look({.space = true});
    EXPECT_TRUE(on);
    person.look({.tab = 1});
    person.types("typed");
    person.toolkit().leave_field();
    person.look();
    EXPECT_EQ(name, "typed");
    person.look({.enter = true});  // in a field, Enter presses the main button
    EXPECT_EQ(answer, "Save");
    person.look({.tab = 1});
    person.look({.tab = -1});
    person.look({.tab = -1});
    person.look({.enter = true});
    EXPECT_FALSE(on);
}

TEST(Focus, EnterTakesAnOptionAndThenTheMainButton) {
    std::string format = "PDF", plotted;
    Person person([&] {
        const Modal modal("Plot");
        for (const char* each : {"PDF", "SVG"})
            if (option(each, format == each)) format = each;
        if (button("Plot", {.style = ButtonLook::Main})) plotted = format;
    });
    person.look({.tab = 1});
    person.look({.tab = 1});
    person.look({.enter = true});
    EXPECT_EQ(format, "SVG");
    EXPECT_EQ(plotted, "");
    person.look({.enter = true});
    EXPECT_EQ(plotted, "SVG");
}

TEST(Focus, BesideDialogsTabLeadsFromFieldToField) {
    std::string radius = "5", center;
    int pressed = 0;
    Person person([&] {
        const Panel panel("p", whole, {});
        field("Radius", radius, {.selects_all = true});
        pressed += button("Pick");
        field("Center", center);
    });
    person.press("Radius");
    person.types("7");
    go_on_after_field(1);
    person.toolkit().leave_field();
    person.look();
    EXPECT_EQ(radius, "7");
    person.types("1,2");
    person.toolkit().leave_field();
    person.look({.enter = true});  // the command line gets this Enter
    EXPECT_EQ(center, "1,2");
    EXPECT_EQ(pressed, 0);
}

TEST(Focus, ArrowsLeadThroughTheListOfADialogWhileOneTypes) {
    const std::vector<std::string> files{"a", "b", "c", "d"};
    std::string name = "b", opened;
    Person person([&] {
        const Modal modal("Open");
        if (button("Up")) opened = "..";
        for (const std::string& file : files) {
            list_row(file, file == name);
            if (is_reached()) name = file;
        }
        field("Name", name, {.returns_each_change = true});
        if (button("Open", {.style = ButtonLook::Main})) opened = name;
    });
    const auto open = [&] {
        person.toolkit().leave_field();
        person.look();
        person.look({.enter = true});
        return opened;
    };
    person.press("Name");
    person.look({.down = 1});
    EXPECT_EQ(open(), "c");
    person.press("Name");
    person.look({.down = 10});
    person.look({.down = -1});
    EXPECT_EQ(name, "c");
    person.types("x");  // replaces the name that came from the list
    EXPECT_EQ(open(), "x");
    person.look({.down = 1});
    EXPECT_EQ(name, "a");
    person.look({.down = 1});
    person.look({.tab = -1});  // skips the other rows of the list
    person.look({.space = true});
    EXPECT_EQ(opened, "..");
    person.look({.tab = 1});
    EXPECT_EQ(name, "b");
}

TEST(Focus, ArrowsChooseFromAnOpenMenu) {
    const std::vector<std::string> fonts{"Arial", "Romans", "Simplex"};
    std::string font = "Arial";
    Person person([&] {
        const Modal modal("Style");
        if (const auto row = choice("Font", font, fonts)) font = fonts[*row];
    });
    person.look({.tab = 1});
    person.look({.down = 1});
    EXPECT_TRUE(menu_is_open());
    person.look({.down = 1});  // moves on from the present choice
    person.look({.enter = true});
    EXPECT_EQ(font, "Romans");
    EXPECT_FALSE(menu_is_open());
}

}  // namespace
}  // namespace quv::ui
