#include <gtest/gtest.h>

#include "app/input/command_line.h"
#include "base/json.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/fields.h"

// What is typed or pasted while no field has the keyboard.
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
    template <class Shape>
    const Shape& shape(std::size_t index) {
        return *app.space().doc.entity(index)->as<Shape>();
    }
};

TEST_F(CommandLine, TakesTheDecimalKeyOfEveryLayoutAsAPoint) {
    const Typed german{",", true};
    app.start("CIRCLE", {P{0, 0}});
    does({Typed{"17"}, german, Typed{"5"}, KeyPress{Key::Enter}});
    EXPECT_EQ(shape<Circle>(0).r, 17.5);
    app.start("TEXT", {P{0, 0}, 5.0, 0.0});
    does({Typed{"17"}, german, Typed{"5"}, KeyPress{Key::Enter}});
    EXPECT_EQ(shape<Text>(1).s.view(), "17,5");
}

TEST_F(CommandLine, StopsPastingAtALineThatIsRefused) {
    app.start("PLINE");
    window.set_clipboard("0,0\r\n10,0\r\n10,10,5\r\n0,10\r\n0,5\r\n");
    does({KeyPress{Key::V, {.ctrl = true}}});
    EXPECT_EQ(shape<Pline>(0).pts.size(), 2u);
    EXPECT_EQ(app.log.back(), "Pasting stopped at line 3: \"10,10,5\". 3 lines were not entered.");
    EXPECT_EQ(app.command_line->input, "");

    app.cancel();
    window.set_clipboard("CLE\n50,50\n5\nCIRKEL\n70,70\n5");
    does({Typed{"CIR"}, KeyPress{Key::V, {.ctrl = true}}});
    EXPECT_EQ(shape<Circle>(1).r, 5);
    EXPECT_EQ(app.log.back(), "Pasting stopped at line 4: \"CIRKEL\". 3 lines were not entered.");
}

TEST_F(CommandLine, ReadsAWholeNumberAndAFractionAsOneLength) {
    const auto sizes = [&](std::string_view format, std::vector<Event> events) {
        app.edit("", [&](EditContext& edit) {
            edit.set_setting("units", Json{{"insertion", "in"}, {"format", format}});
        });
        const std::size_t rectangle = app.space().doc.entities.size();
        app.start("RECTANG", {P{0, 0}, Option{"Dimensions"}});
        does(std::move(events));
        does({PointerMove{900, 300}, PointerButton{Button::Left, true},
              PointerButton{Button::Left, false}});
        const Entity* drawn = app.space().doc.entity(rectangle);
        app.cancel();
        if (!drawn) return P{};
        const Points& corners = drawn->as<Pline>()->pts;
        return P{distance(corners[0], corners[1]), distance(corners[1], corners[2])};
    };
    const KeyPress enter{Key::Enter};
    EXPECT_EQ(sizes("decimal", {Typed{"5 7 "}}), (P{5, 7}));
    EXPECT_EQ(sizes("fractional", {Typed{"5 1/2 7 1/4 "}}), (P{5.5, 7.25}));
    EXPECT_EQ(sizes("fractional", {Typed{"5 7"}, enter}), (P{5, 7}));
    EXPECT_EQ(sizes("fractional", {Typed{"5 "}, enter, Typed{"7 "}, enter}), (P{5, 7}));
    EXPECT_EQ(sizes("fractional", {Typed{"5 7.5 "}}), (P{5, 7.5}));
    EXPECT_EQ(sizes("architectural", {Typed{"2'-6 1/2\" 3' "}}), (P{30.5, 36}));
    // The click enters the second length before it says where the corner lies.
    EXPECT_EQ(sizes("architectural", {Typed{"5 12 "}}), (P{5, 12}));
    // A factor is no length.
    does({Typed{"SCALE all 0,0 2 "}});
    EXPECT_FALSE(app.active);
}

TEST(SecondProgram, TypesIntoNoFieldOfTheFirst) {
    MemoryWindow window;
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
