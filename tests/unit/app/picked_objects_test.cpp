/*
 * Types commands into an application that holds five known objects, clicks on those objects by
 * index and compares the answers with exact text. Each test starts from its own drawing, so the
 * indices are predictable: objects that a command adds are numbered from 5 on. The tests cover
 * measuring, dimensions, wipeouts, tangent circles and the objects that a running command holds.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "typing.h"

// Checks commands that ask for a click on an object.
namespace quv {
namespace {

struct WithObjects : Typing {
    static constexpr EntityIndex circle = 0, square = 1, flat = 2, slanted = 3, arc = 4, none = 99;
    // The constants above follow the order of creation, so a further object belongs at the end of
    // the list. An empty string ends each run of L. The rectangle is 10 by 10, and the arc is a
    // quarter circle with radius 5, which gives the numbers expected below.
    WithObjects() {
        type({"C", "0,0", "10", "REC", "20,0", "30,10", "L", "0,-20", "10,-20", "", "L", "0,-30",
              "10,-40", "", "ARC", "C", "0,0", "5,0", "0,5"});
    }
};

TEST(PickedObjects, MeasuresWhatIsPointedAt) {
    WithObjects t;
    t.type({"MEA", "Q"});
    EXPECT_TRUE(t.app.active->command.wants_hover_pick());
    EXPECT_EQ(t.pick(t.circle), "Area = 314.16 mm², Length = 62.83");
    EXPECT_EQ(t.pick(t.flat), "Length = 10.00");
    EXPECT_EQ(t.pick(t.none), "Nothing there.");
    t.type({"", "R"});
    EXPECT_FALSE(t.app.active->command.wants_hover_pick());
    EXPECT_EQ(t.pick(t.square), "Pick an arc or circle.");
    EXPECT_EQ(t.pick(t.circle), "Radius = 10.00,  Diameter = 20.00");
    t.type({"A"});
    EXPECT_EQ(t.pick(t.circle), "Pick an arc or line.");
    EXPECT_EQ(t.pick(t.arc), "Angle = 90.00°");
    t.type({"A"});
    t.pick(t.flat);
    EXPECT_EQ(t.pick(t.square), "Pick a line.");
    // From (0, -30) to (10, -40) the line falls as much as it advances, so it meets the horizontal
    // one at 45°.
    EXPECT_EQ(t.pick(t.slanted), "Angle = 45.00°");
    t.type({"AR", "O"});
    EXPECT_EQ(t.pick(t.flat), "Select a circle, donut, ellipse, arc, polyline, hatch or wipeout.");
    EXPECT_EQ(t.pick(t.square), "Area = 100.00 mm²,  Perimeter = 40.00");
    t.type({"X"});
    EXPECT_FALSE(t.app.active);
}

TEST(PickedObjects, AreasAddUp) {
    WithObjects t;
    t.type({"AA", "A", "O"});
    EXPECT_EQ(t.pick(t.square), "Area = 100.0000, Perimeter = 40.0000");
    t.type({"S"});
    EXPECT_EQ(t.pick(t.square), "Select an object or enter at least three points.");
    t.type({"O"});
    t.pick(t.circle);
    // The square was added and the circle is subtracted: 100 - 314.1593 = -214.1593.
    EXPECT_TRUE(std::ranges::count(t.app.log, "Total area = -214.1593", &LogLine::text));
}

TEST(PickedObjects, DimensionsARadius) {
    WithObjects t;
    t.type({"DRA"});
    EXPECT_EQ(t.pick(t.square), "Pick an arc or circle.");
    t.pick(t.circle);
    t.type({"20,0"});
    EXPECT_EQ(t.last_line(), "Dimension text = R10.00");
    t.type({"DDI"});
    t.pick(t.arc);
    t.type({"20,0"});
    EXPECT_EQ(t.last_line(), "Dimension text = Ø10.00");
    // The radius dimension took index 5, so the diameter is at 6.
    const Dim* dim = t.doc().entity(6)->dim();
    ASSERT_TRUE(dim);
    EXPECT_EQ(dim->kind, DimKind::Diameter);
    EXPECT_EQ(dim->style->view(), "Standard");
    EXPECT_FALSE(t.app.space().last_linear_dimension);
}

TEST(PickedObjects, AWipeoutTakesAClosedOutline) {
    WithObjects t;
    t.app.edit("Order", [&](EditContext& edit) {
        Entity in_front = *edit.document().entity(t.circle);
        // Makes the circle the topmost object, so the wipeout must get 7 + 1 = 8 to stand above
        // it.
        in_front.dorder = 7;
        edit.replace_entity(t.circle, in_front);
    });
    t.type({"WI", "P"});
    EXPECT_EQ(t.pick(t.flat), "That is not closed.");
    t.pick(t.square);
    const Wipeout* cover = t.shape<Wipeout>(5);
    ASSERT_TRUE(cover);
    EXPECT_EQ(cover->pts.size(), 4u);
    EXPECT_EQ(t.doc().entity(5)->dorder, 8);
}

TEST(PickedObjects, TangentsOfACircle) {
    WithObjects t;
    t.type({"C", "TTR"});
    EXPECT_EQ(t.pick(t.circle), "Select a straight line.");
    t.pick(t.flat, {5, -20});
    EXPECT_EQ(t.pick(t.flat, {5, -20}), "Choose a nonparallel line.");
    t.pick(t.slanted, {5, -35});
    t.app.feed(P{1, 1});  // a click is no answer to "Specify radius:"
    EXPECT_EQ(t.last_line(), "Specify radius:");
    t.type({"2"});
    const Circle* touching = t.shape<Circle>(5);
    ASSERT_TRUE(touching);
    // The centre must be one radius, 2, away from both lines. These are y = -20 and x + y + 30 =
    // 0, where the distance has to be divided by the length of the normal (1, 1).
    EXPECT_NEAR(std::abs(touching->c.y + 20), 2, 1e-9);
    EXPECT_NEAR(std::abs(touching->c.x + touching->c.y + 30) / std::sqrt(2), 2, 1e-9);
}

/// A command highlights only the objects with which it is working now.
TEST(PickedObjects, AreLetGoOnceTheNextOneIsAskedFor) {
    WithObjects t;
    const auto held = [&] { return Picks(t.app.active->held.begin(), t.app.active->held.end()); };
    t.type({"O", "1"});
    t.pick(t.flat);
    EXPECT_EQ(held(), Picks{t.flat});
    t.type({"5,0"});
    EXPECT_EQ(held(), Picks{});
    t.type({"", "LEN", "DY"});
    t.pick(t.flat, {10, -20});
    EXPECT_EQ(held(), Picks{t.flat});
    t.type({"12,-20"});
    EXPECT_EQ(held(), Picks{});
    t.type({"", "CO"});
    t.app.feed(Picks{t.flat});
    t.type({"0,0", "0,3"});
    // Unlike the two commands above, CO still holds its object after the second point.
    EXPECT_EQ(held(), Picks{t.flat});
}

}  // namespace
}  // namespace quv
