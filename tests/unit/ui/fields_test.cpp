#include "ui/toolkit/fields.h"

#include "person.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

using namespace platform;

TEST(Fields, GiveBackTheirTextOnceSomebodyIsDone) {
    std::string name = "Plan";
    int changes = 0;
    Person person([&] {
        const Panel panel("p", whole, {});
        changes += field("Name", name);
    });
    const auto types_anew = [&](std::string text) {
        person.press("Name");
        person.does(KeyPress{Key::A, {.ctrl = true}});
        person.does(KeyRelease{Key::A});
        person.types(std::move(text));
    };
    types_anew("Floor");
    EXPECT_EQ(name, "Plan");
    name = "from outside";  // doesn't disturb the typing
    person.look();
    EXPECT_EQ(Person::sees(), "field \"Name\" = \"Floor\"\n");
    person.toolkit().leave_field();
    person.look();
    EXPECT_EQ(name, "Floor");

    types_anew("dropped");
    person.toolkit().leave_field(true);
    person.look();
    EXPECT_EQ(name, "Floor");

    types_anew("Floor");  // reads as it did at first
    person.toolkit().leave_field();
    person.look();
    EXPECT_EQ(changes, 1);
}

TEST(Fields, KnowWhatEndsThem) {
    std::string name, lines;
    Person person([&] {
        const Panel panel("p", whole, {});
        field("Name", name, {.width = 200});
        field("Lines", lines, {.width = 200, .lines = 3});
    });
    EXPECT_EQ(for_field(KeyPress{Key::Enter}), ForField::No);
    struct Case {
        Event event;
        ForField in_name, in_lines;
    };
    const Case cases[]{
        {KeyPress{Key::A}, ForField::Types, ForField::Types},
        {KeyPress{Key::V, {.ctrl = true}}, ForField::Types, ForField::Types},
        {KeyPress{Key::S, {.ctrl = true}}, ForField::Ends, ForField::Ends},
        {KeyPress{Key::F8}, ForField::Ends, ForField::Ends},
        {KeyPress{Key::Tab}, ForField::Ends, ForField::Ends},
        {KeyPress{Key::Enter}, ForField::EndsOnly, ForField::Types},
        {KeyPress{Key::Enter, {.ctrl = true}}, ForField::EndsOnly, ForField::EndsOnly},
        {PointerButton{Button::Left, true}, ForField::Types, ForField::Types},
        {Wheel{0, 1}, ForField::No, ForField::No},
        {CloseRequest{}, ForField::Ends, ForField::Ends},
    };
    for (const bool in_lines : {false, true}) {
        person.press(in_lines ? "Lines" : "Name");
        for (const Case& c : cases)
            EXPECT_EQ(for_field(c.event), in_lines ? c.in_lines : c.in_name)
                << "case " << &c - cases;
    }
    person.does(PointerMove{900, 700});
    EXPECT_EQ(for_field(PointerButton{Button::Left, true}), ForField::Ends);
}

TEST(Fields, ANumberKeepsItsLimitsOnlyWhereItIsEntered) {
    double scale = 500;
    int rows = 3;
    Person person([&] {
        const Panel panel("p", whole, {});
        number("Scale", scale, {.least = 0.1, .most = 10, .unit = "%"});
        number("Rows", rows, {.least = 1, .most = 400});
    });
    EXPECT_EQ(Person::sees(), "field \"Scale\" = \"500%\"\nfield \"Rows\" = \"3\"\n");
    struct Case {
        std::string typed;
        double scale;
    };
    for (const Case& c : {Case{"x", 500}, Case{"2.5", 2.5}, Case{" 3 % ", 3}, Case{"99", 10},
                          Case{"", 10}, Case{"-1", 0.1}}) {
        person.press("Scale");  // selects it whole
        person.does(KeyPress{Key::Delete});
        person.does(KeyRelease{Key::Delete});
        person.types(c.typed);
        person.toolkit().leave_field();
        person.look();
        EXPECT_EQ(scale, c.scale) << c.typed;
    }
    person.press("Rows");
    person.types("2.6");
    person.toolkit().leave_field();
    person.look();
    EXPECT_EQ(rows, 3);
}

TEST(Fields, ADraggedNumberIsOneRunAndEscapeTakesItBack) {
    double height = 2.5;
    Person person([&] {
        const Panel panel("p", whole, {});
        number("Height", height, {.drag = 0.05, .width = 100});
    });
    const ScreenPoint at = visible_widgets()[0].place.center();
    person.holds(at);
    person.does(PointerMove{at.x + 10, at.y});
    EXPECT_EQ(height, 3);
    const EditRun run = run_of_changes();
    person.does(PointerMove{at.x + 20, at.y});
    EXPECT_EQ(height, 3.5);
    EXPECT_TRUE(run_of_changes() == run);
    person.toolkit().leave_field(true);
    person.look();
    EXPECT_EQ(height, 2.5);
    person.lets_go();
    person.click(at);  // without a move it opens
    person.types("7");
    person.toolkit().leave_field();
    person.look();
    EXPECT_EQ(height, 7);
    EXPECT_FALSE(run_of_changes() == run);
}

}  // namespace
}  // namespace quv::ui
