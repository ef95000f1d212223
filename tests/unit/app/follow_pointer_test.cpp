/*
 * Checks where the drafting aids may correct the pointer and where they must leave it alone. The
 * first test asks for a point with each goal, switches on one aid at a time, and collects the
 * names of the aids that lead to the expected point. The second test feeds two drawings in step,
 * one by clicks with aids on and one by plain points, and requires equal objects at the end.
 */
#include <gtest/gtest.h>

#include <random>

#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "base/text.h"
#include "typing.h"

namespace quv {
namespace {

// Asks the same question again after each answer, so it stays open while a test looks at the
// pointer. The prompt is held by reference and is not copied.
Conversation ask_on(Prompt& question) {
    for (;;) co_await question;
}

struct Aid {
    std::string_view name;
    void (*use)(App&);
    // For "length", the pointer at 30,40 is 50 away from 0,0, and a length of 25 leads halfway, to
    // 15,20. For "width", the same input fixes only x at 25 and keeps y at 40, so the goal alone
    // decides between the two.
    P pointer, corrected;
};

void snap_to(App& app, SnapKind kind) {
    app.aids->object_snap = true;
    // Replaces all other modes, so no second kind of snap can catch the pointer.
    app.aids->snap_modes = mode_bit(kind);
}

void track(App& app, P point) {
    app.aids->object_snap = app.aids->tracking = true;
    app.cursor->tracking.rest_on(point, 1);
    app.cursor->tracking.rest_on(point, 2);
}

void lock(App& app, std::string_view typed) {
    // lock_length gets no text of its own, so the length has to be in the input line first.
    app.command_line->input = typed;
    command_line::lock_length(app);
}

/// The drafting aids. Each row has a position of the pointer, and the point to which the aid
/// corrects this position. The drawing has a line from 0,100 to 100,100 and a circle around 200,0.
const Aid aids[] = {
    {"endpoint", [](App& app) { snap_to(app, SnapKind::Endpoint); }, {99, 98}, {100, 100}},
    {"tangent", [](App& app) { snap_to(app, SnapKind::Tangent); }, {151, 86}, {150, 86.60254}},
    {"grid", [](App& app) { app.aids->snap = true; }, {42, 28}, {40, 30}},
    {"tracking",
     [](App& app) {
         track(app, {100, 100});
     },
     {98, 40},
     {100, 40}},
    {"ortho", [](App& app) { app.aids->ortho = true; }, {50, 30}, {50, 0}},
    {"polar", [](App& app) { app.aids->polar = true; }, {50, 3}, {50, 0}},
    {"length", [](App& app) { lock(app, "25"); }, {30, 40}, {15, 20}},
    {"width", [](App& app) { lock(app, "25"); }, {30, 40}, {25, 40}},
};

TEST(FollowPointer, CorrectsItAsTheGoalAllows) {
    const std::pair<Goal, std::string_view> goals[] = {
        {Goal::Line, " endpoint tangent grid tracking ortho polar length"},
        {Goal::Axis, " endpoint grid tracking ortho polar length"},
        {Goal::Curve, " endpoint grid tracking length"},
        {Goal::Corner, " endpoint tangent grid tracking width"},
        {Goal::Choice, ""},
        {Goal::Window, ""},
    };
    for (const auto& [goal, expected] : goals) {
        std::string correcting;
        for (const Aid& aid : aids) {
            Typing t;
            t.type({"LINE", "0,100", "100,100", "", "CIRCLE", "200,0", "100"});
            DraftingAids& used = *t.app.aids;
            // Aids left on would correct the pointer too, and the result could no longer be
            // credited to the aid of this row.
            used.object_snap = used.tracking = used.polar = false;
            // The base point 0,0 is what ortho, polar, tangent and the locked length are measured
            // from.
            Prompt question = ask::point("Next point").from({0, 0}).to(goal);
            t.app.start("ASK", ask_on(question));
            aid.use(t.app);
            t.app.cursor->pointer = t.app.space().view.world_to_screen(aid.pointer);
            const P found = pointer::leads_to(t.app).value();
            // The tolerance covers the way through screen coordinates and the rounded 86.60254.
            // Each pointer position is much farther than this from its corrected point, so an aid
            // that does nothing is not counted.
            if (distance(found, aid.corrected) < 1e-4) correcting += message(" {}", aid.name);
        }
        EXPECT_EQ(correcting, expected) << static_cast<int>(goal);
    }
}

/// Two drawings that get the same points. In the first one, the points are clicked with all
/// drafting aids on. In the second one, they are typed.
struct TwoHands {
    Typing clicking, typing;
    // The fixed seed gives the same points in each run.
    std::mt19937 random{5};

    void type(std::initializer_list<std::string_view> lines) {
        clicking.type(lines);
        typing.type(lines);
    }
    void give_points(int count) {
        std::uniform_real_distribution x(5.0, 295.0), y(5.0, 195.0);
        for (int i = 0; i < count; ++i) {
            App& app = clicking.app;
            app.cursor->pointer = app.space().view.world_to_screen({x(random), y(random)});
            // The typed point is calculated back from the pointer, not taken from the random
            // numbers, so both drawings get the same rounding. It is read before the click, which
            // may change the state of the first drawing.
            typing.app.feed(pointer::in_drawing(app).value());
            pointer::click(app, false);
        }
    }
    void expect_the_same() {
        // Stops before the loop if the sizes differ, since the loop uses one index for both
        // drawings.
        ASSERT_EQ(clicking.doc().entities.size(), typing.doc().entities.size());
        for (EntityIndex i = 0; i < typing.doc().entities.size(); ++i)
            EXPECT_EQ(*clicking.doc().entity(i), *typing.doc().entity(i)) << i;
    }
};

TEST(FollowPointer, LeavesWindowsAndArcsWhereTheyAreClicked) {
    TwoHands hands;
    hands.clicking.app.aids->ortho = hands.clicking.app.aids->snap = true;
    // Makes 15 rectangles, with x from 0 to 280, each 10 wide and 200 high.
    for (int x = 0; x < 300; x += 20) {
        const std::string from = message("{},0", x), to = message("{},200", x + 10);
        hands.type({"RECTANG", from, to});
    }
    for (int i = 0; i < 50; ++i) {
        hands.type({"STRETCH"});
        hands.give_points(2);
        hands.type({"0,0", i % 2 ? "3,1" : "-3,-1"});
    }
    hands.expect_the_same();
    // Ortho stays on here, so the arcs also show that it does not turn their points.
    hands.clicking.app.aids->object_snap = hands.clicking.app.aids->snap = false;
    for (int i = 0; i < 20; ++i) {
        hands.type({"ARC"});
        hands.give_points(3);
    }
    hands.expect_the_same();
    // Stretching adds no objects, so 15 rectangles and 20 arcs remain. Without this count, two
    // drawings in which the arcs failed alike would pass.
    EXPECT_EQ(hands.typing.doc().entities.size(), 15 + 20);
}

}  // namespace
}  // namespace quv
