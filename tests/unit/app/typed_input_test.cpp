/*
 * Types lines into a command that repeats one question, and checks what input each line becomes or
 * how it is refused. `Listening` starts the coroutine `listen` with a prompt, and `hear` types a
 * line and returns what the coroutine has stored. As the question never ends, one listener serves
 * a whole table of lines. The cursor, the drafting aids and a fixed distance therefore carry over
 * from one line to the next.
 */
#include <gtest/gtest.h>

#include "app/input/command_line.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "typing.h"

namespace quv {
namespace {

/// A command that asks the same question again and again, and stores the answers in `heard`.
Conversation listen(Prompt& question, std::vector<CommandInput>& heard) {
    // The loop has no exit, and both parameters are references that are used again after each
    // wait. So the prompt and the vector must outlive the conversation.
    for (;;) {
        Answer a = co_await question;
        heard.push_back(a.input());
    }
}

struct Listening : Typing {
    Prompt question;
    std::vector<CommandInput> heard;

    explicit Listening(Prompt asked) : question(std::move(asked)) {
        app.start("LISTEN", listen(question, heard));
    }
    /// Types a line. Returns the input that the line becomes, or nothing if it is refused.
    std::optional<CommandInput> hear(std::string_view line) {
        // Without this, a refused line would return the answer to the line before.
        heard.clear();
        type({line});
        if (heard.empty()) return {};
        return heard.back();
    }
};

// The start at 10,10 tells relative input from absolute: "@5,0" gives 15,10, but "5,0" stays 5,0.
Prompt next_point() { return ask::point("Next point", {"Close", "eXit", "3P"}).from({10, 10}); }

TEST(TypedInput, EveryFormOfAPoint) {
    Listening listener(next_point());
    // A bare "10<90" counts from the last point and gives 10,20, while bare coordinates count from
    // the origin. A leading # or * makes either form absolute, even before an @. A third
    // coordinate is accepted if it is 0.
    const std::pair<std::string_view, P> forms[] = {
        {"5,0", {5, 0}},      {"@5,0", {15, 10}},    {"#@5,0", {5, 0}},
        {"*5,0", {5, 0}},     {"# 5,0", {5, 0}},     {" 5 , 0 ", {5, 0}},
        {"10<90", {10, 20}},  {"@10<90", {10, 20}},  {"*10<90", {0, 10}},
        {"@10<-90", {10, 0}}, {"@-10<0", {0, 10}},   {"@1.5e1<180", {-5, 10}},
        {"3,4,0", {3, 4}},    {"-.5,+2", {-0.5, 2}}, {"1cm,10mm", {10, 10}},
    };
    for (const auto& [typed, expected] : forms) {
        const auto input = listener.hear(typed);
        const P* point = input ? std::get_if<P>(&*input) : nullptr;
        ASSERT_TRUE(point) << typed;
        EXPECT_NEAR(point->x, expected.x, 1e-12) << typed;
        EXPECT_NEAR(point->y, expected.y, 1e-12) << typed;
    }
}

TEST(TypedInput, WhatIsNoPointIsRefused) {
    Listening listener(next_point());
    // Hexadecimal numbers, "inf" and "nan" are refused although `strtod` would read them. 1e999 is
    // too large for a double, and "3,4,1" lies outside the plane.
    for (std::string_view typed : {"3,4,1", "3,4,0,0", "1,", ",", "<45", "@", "@5", "0x10,5",
                                   "inf,0", "nan,1", "5<north", "1e999,0", "hello", "{}"}) {
        EXPECT_FALSE(listener.hear(typed)) << typed;
        EXPECT_EQ(listener.last_line(), "Type a point like 10,20, @5,0 or @10<45.") << typed;
    }
    // Each of the two numbers is valid, but their sum overflows.
    EXPECT_FALSE(Listening(ask::point("Next point").from({1.7e308, 0})).hear("@1.7e308,0"));
}

TEST(TypedInput, KeywordsByCapitalsAndBeginnings) {
    Listening listener(next_point());
    // A keyword is found by its capitals or by its beginning, in either case: "x" and "e" both
    // mean eXit, and "P" means 3P.
    const std::pair<std::string_view, std::string_view> forms[] = {
        {"c", "Close"}, {"clo", "Close"}, {"CLOSE", "Close"}, {"x", "eXit"},
        {"e", "eXit"},  {"3p", "3P"},     {"P", "3P"},
    };
    for (const auto& [typed, keyword] : forms) {
        const auto input = listener.hear(typed);
        ASSERT_TRUE(input && std::holds_alternative<Option>(*input)) << typed;
        EXPECT_EQ(std::get<Option>(*input).keyword, keyword);
    }
    EXPECT_FALSE(listener.hear("3"));  // a number is never the beginning of a keyword
}

TEST(TypedInput, BareDistancesGoTowardsTheCursor) {
    Listening listener(next_point());
    // The cursor has no position yet, so there is no direction to go in.
    EXPECT_FALSE(listener.hear("25"));
    EXPECT_TRUE(listener.last_line().starts_with("A length needs a direction"));

    App& app = listener.app;
    const auto heard_towards = [&](P cursor) {
        app.cursor->pointer = app.space().view.world_to_screen(cursor);
        return std::get<P>(*listener.hear("25"));
    };
    // The cursor is 30,40 away from the start, a distance of 50. Half of that is 15,20, which
    // leads to 25,30. The tolerance allows for the detour through screen coordinates.
    EXPECT_NEAR(distance(heard_towards({40, 50}), {25, 30}), 0, 1e-4);
    app.aids->ortho = true;
    // Ortho takes the axis with the larger offset: 30,20 goes right, and 10,-40 goes down.
    EXPECT_EQ(heard_towards({40, 30}), (P{35, 10}));
    EXPECT_EQ(heard_towards({20, -30}), (P{10, -15}));
    app.aids->isometric = true;
    const P along = heard_towards({40, 30});
    // Ortho is still on, but now it follows the isometric axes. The offset 30,20 points to about
    // 34 degrees, and the nearest axis is at 30.
    EXPECT_NEAR(direction(along - P{10, 10}), pi / 6, 1e-9);
}

TEST(TypedInput, LengthsAlongTheAxesHaveNoCrumbs) {
    Listening listener(ask::point("Next point").from({0, 0}));
    Cursor& cursor = *listener.app.cursor;
    for (const auto& [pointer, end] : {std::pair(P{49, 0}, P{30, 0}),
                                       {{0, 49}, {0, 30}},
                                       {{-49, 0}, {-30, 0}},
                                       {{0, -49}, {0, -30}}}) {
        cursor.pointer = listener.app.space().view.world_to_screen(pointer);
        // Compared exactly on purpose. A plain cosine of 90 degrees is about 6e-17 and would leave
        // a tiny x instead of 0.
        EXPECT_EQ(std::get<P>(*listener.hear("30")), end);
    }
    // Angles beyond a full turn count too: 630 is 360 + 270 and points down.
    for (const auto& [typed, end] : {std::pair("30<0", P{30, 0}),
                                     {"30<90", {0, 30}},
                                     {"30<-180", {-30, 0}},
                                     {"30<630", {0, -30}}}) {
        EXPECT_EQ(std::get<P>(*listener.hear(typed)), end) << typed;
    }
}

TEST(TypedInput, TabFixesTheDistance) {
    Listening listener(next_point());
    App& app = listener.app;
    app.command_line->input = "50";
    EXPECT_TRUE(command_line::lock_length(app));
    EXPECT_EQ(app.command_line->input, "");
    // With the distance fixed, a bare number is an angle and needs no "<".
    const P turned = std::get<P>(*listener.hear("30°"));
    EXPECT_NEAR(distance(turned, P{10, 10} + at_angle(pi / 6) * 50), 0, 1e-9);

    app.command_line->input = "hello";
    EXPECT_FALSE(command_line::lock_length(app));
}

TEST(TypedInput, AFixedDistanceBelongsToItsQuestion) {
    const auto fix = [](App& app) {
        app.command_line->input = "50";
        return command_line::lock_length(app);
    };
    Listening listener(next_point());
    App& app = listener.app;
    ASSERT_TRUE(fix(app));
    // Even valid points are refused now. The distance survives each refusal, as "<90" shows
    // afterwards by going 50 up.
    for (std::string_view typed : {"", "hello", "3,4", "10<45"}) {
        EXPECT_FALSE(listener.hear(typed)) << typed;
        EXPECT_EQ(listener.last_line(), "Type an angle like 45, or click in that direction.");
    }
    EXPECT_EQ(std::get<P>(*listener.hear("<90")), (P{10, 60}));
    ASSERT_TRUE(fix(app));
    // A keyword also uses up the fixed distance, so the next line can be a point again.
    EXPECT_EQ(std::get<Option>(*listener.hear("c")).keyword, "Close");
    EXPECT_EQ(std::get<P>(*listener.hear("3,4")), (P{3, 4}));

    Listening first(ask::point("First point"));
    ASSERT_TRUE(fix(first.app));
    EXPECT_FALSE(first.hear("hello"));
    // Without a start point there is no distance to fix. The 50 becomes the x coordinate, and the
    // next length is y, here 2 cm = 20 mm.
    EXPECT_EQ(std::get<P>(*first.hear("2cm")), (P{50, 20}));

    // An angle and a plain factor are no lengths, so nothing can be fixed, even with a start
    // point.
    for (const Prompt& other :
         {ask::angle("Angle").from({10, 10}), ask::distance("Factor").from({10, 10}).no_length()}) {
        Listening asked(other);
        EXPECT_FALSE(fix(asked.app)) << other.text;
    }
}

TEST(TypedInput, WhatThePromptTakesDecides) {
    const auto hear = [](Prompt question, std::string_view typed) {
        return Listening(std::move(question)).hear(typed);
    };
    EXPECT_EQ(std::get<double>(*hear(ask::number("Size"), "2.5")), 2.5);
    EXPECT_FALSE(hear(ask::number("Size"), "1,1"));
    // A question for a distance takes a number or a point, while one for a number refuses the
    // point.
    EXPECT_EQ(std::get<double>(*hear(ask::distance("Radius"), "25")), 25);
    EXPECT_EQ(std::get<P>(*hear(ask::distance("Radius"), "3,4")), (P{3, 4}));
    Prompt factor = ask::distance("Factor");
    factor.takes.factor = true;
    EXPECT_EQ(std::get<std::string>(*hear(factor, "2x")), "2x");
    // Text loses the spaces around it, but keeps its inner space and comma.
    EXPECT_EQ(std::get<std::string>(*hear(ask::text("Name"), "  Wall 1,2 ")), "Wall 1,2");
    EXPECT_TRUE(std::holds_alternative<Enter>(*hear(ask::text("Name").or_enter(), "  ")));
    EXPECT_FALSE(hear(ask::object("Object"), "5"));
    EXPECT_FALSE(hear(ask::objects(), "5"));
    EXPECT_TRUE(std::holds_alternative<Picks>(*hear(ask::objects(), "all")));
    // An empty line ends the selection and gives picks, not `Enter`.
    EXPECT_TRUE(std::holds_alternative<Picks>(*hear(ask::objects(), "")));
}

}  // namespace
}  // namespace quv
