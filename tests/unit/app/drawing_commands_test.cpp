/*
 * Runs drawing and editing commands as a user would type them and checks the resulting geometry
 * with tolerances. Each test begins with an empty drawing, feeds it words and picked objects, and
 * reads the objects back by their index, which follows the order in which they were drawn. Some
 * tests also cover group numbers, refused input, background work and undo.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <thread>

#include "app/drawings/steps.h"
#include "base/json.h"
#include "commands/modify/grip_edit.h"
#include "model/geometry/geom.h"
#include "typing.h"

// Checks results that have rounding errors. The transcripts in `tests/sessions` can't compare
// these.
namespace quv {
namespace {

// Measures to straight pieces between sampled points, so the result carries their error, and the
// caller allows 1e-4. With fewer than two points it returns 1e9, which fails any such check.
double distance_to_curve(const Spline& spline, P point) {
    double least = 1e9;
    const std::vector<P> curve = geom::spline_points(spline, 1e-5);
    for (std::size_t i = 1; i < curve.size(); ++i) {
        least = std::min(least, geom::distance_to_segment(point, curve[i - 1], curve[i]));
    }
    return least;
}

TEST(Spline, PassesThroughEveryPick) {
    // Picks that are 1 unit apart in x stand beside a gap of 69, so the spacing is very uneven.
    constexpr std::array<P, 5> picks{{{0, 0}, {10, 30}, {11, 30}, {80, -5}, {81, 60}}};
    for (std::string_view end : {"", "c"}) {
        Typing t;
        t.type({"SPL", "0,0", "10,30", "11,30", "80,-5", "81,60", end});
        const Spline* spline = t.shape<Spline>(0);
        ASSERT_TRUE(spline);
        for (P pick : picks) EXPECT_LT(distance_to_curve(*spline, pick), 1e-4);
        EXPECT_EQ(spline->pts.back(), end.empty() ? picks.back() : picks.front());
        // A cubic spline has as many knots as control points plus its degree plus one, that is 4
        // more.
        EXPECT_EQ(spline->knots.size(), spline->pts.size() + 4);
    }
}

TEST(Rectangle, HasTheAreaAskedFor) {
    for (std::string_view corners : {"f", "c"}) {
        Typing t;
        // The area counts without the cut corners. Fillets of radius 1 take away 4 - pi, about
        // 0.86, so beside a side of 10 the other must be about 5.086 instead of 5.
        t.type({"REC", corners, "1", "3,3", "r", "30", "a", "50", "10", "-9,-9"});
        const Pline* shape = t.shape<Pline>(0);
        ASSERT_TRUE(shape);
        EXPECT_NEAR(geom::area_perimeter(*shape)->first, 50, 1e-9) << corners;
    }
}

TEST(Circle, TouchesBothTangents) {
    Typing t;
    t.type({"L", "0,0", "100,0", "", "L", "0,0", "60,80", "", "C", "TTR"});
    t.app.feed(PickedObject{0, {30, 0}});
    t.app.feed(PickedObject{1, {18, 24}});
    t.type({"10"});
    const Circle* circle = t.shape<Circle>(2);
    ASSERT_TRUE(circle);
    EXPECT_NEAR(circle->c.y, 10, 1e-9);
    // (0.6, 0.8) is the direction of the second line, so the cross product is the signed distance
    // from it. With y = 10 it is 6 - 0.8x, and -10 gives the centre (20, 10), between the two
    // picked halves.
    EXPECT_NEAR(cross(P{0.6, 0.8}, circle->c), -10, 1e-9);
    EXPECT_GT(circle->c.x, 0);
}

TEST(Groups, TakeANumberOfTheirOwnWhenTheHighestIsInUse) {
    Typing t;
    t.type({"C", "0,0", "1", "C", "9,0", "1", "C", "0,9", "1", "C", "9,9", "1"});
    t.app.edit("Groups", [](EditContext& edit) {
        edit.change_entities({0}, [](Entity& entity) { entity.group = 5; });
        // This is the largest 32-bit number. One more would wrap around to 0, which must not be
        // given to a group. The next number in the settings, 5, is taken as well.
        edit.change_entities({1}, [](Entity& entity) { entity.group = 0xFFFFFFFF; });
        edit.set_setting("nextGroup", 5);
    });
    t.app.start("GROUP", {Picks{2, 3}});
    const std::uint32_t group = t.doc().entity(2)->group;
    EXPECT_EQ(group, t.doc().entity(3)->group);
    EXPECT_TRUE(group != 0 && group != 5 && group != 0xFFFFFFFF) << group;
}

TEST(Explode, LeavesWhatWouldVanish) {
    Typing t;
    Hatch solid;
    solid.loops = {{{0, 0}, {10, 0}, {10, 10}}};
    solid.htype = HatchType::Solid;
    t.doc().push_entity({.geom = Shared<Hatch>(solid)});
    t.type({"L", "0,0", "1,1", "", "X", "ALL"});
    EXPECT_EQ(t.last_line(), "Nothing in the selection can be exploded.");
    EXPECT_TRUE(t.doc().entity(0));
}

/// Explodes a whole plan that is a single block reference. This gives so many objects that a
/// background job has to do it.
TEST(Explode, WorksInTheBackgroundWhereMuchFallsApart) {
    Typing t;
    t.type({"STRESS", "60000", "B", "plan", "0,0", "ALL"});
    ASSERT_EQ(t.doc().entities.live_count(), 1u);
    t.type({"X", "ALL"});
    ASSERT_TRUE(t.app.jobs.running());
    // The test takes over the results of the job itself, on its own thread, until the job has
    // ended.
    while (t.app.jobs.running()) {
        t.app.jobs.take_results(t.app);
        std::this_thread::yield();
    }
    EXPECT_EQ(t.last_line(), "1 object exploded.");
    EXPECT_EQ(t.doc().entities.live_count(), 60'000u);
    // The whole job is one step, so a single undo brings the reference back.
    steps::undo(t.app);
    EXPECT_EQ(t.doc().entities.live_count(), 1u);
}

TEST(Trim, CutsExactlyAtCirclesInBlocks) {
    for (const double sy : {200.0, 100.0}) {  // the second scale turns the circle into an ellipse
        Typing t;
        Block column;
        column.entities.push_back({.geom = Circle{{}, 0.01}});
        t.doc().blocks.put("column", Shared<Block>(column));
        // The radius of 0.01 becomes 2 along x in both cases, so the column begins at 50 - 2 = 48.
        // The pick at 20 removes the part of the line before it.
        Insert insert{.name = "column", .p = {50, 0}, .sx = 200, .sy = sy};
        t.type({"L", "0,0", "100,0", ""});
        t.app.edit("Test", [&](EditContext& edit) { edit.add_new_entity(insert); });
        t.type({"Z", "0.001x", "TR"});  // the column is much smaller than a pixel now
        t.pick(0, {20, 0});
        const Line* rest = t.shape<Line>(0);
        ASSERT_TRUE(rest);
        EXPECT_NEAR(rest->a.x, 48, sy == 200 ? 1e-9 : 1e-5);
    }
}

TEST(Radius, PointsAtItsArcFromEitherSide) {
    const P c{6, 6};
    const struct {
        std::initializer_list<std::string_view> command, place;
        P towards;
    } cases[] = {
        {{"DIMRADIUS"}, {"2,2"}, {-1, -1}}, {{"DIMRADIUS"}, {"15,15"}, {-1, -1}},
        {{"DIMRADIUS"}, {"7,8"}, {-1, -2}}, {{"DIMRADIUS"}, {"15,6"}, {-1, 0}},
        {{"DIMRADIUS"}, {"15,3"}, {0, -1}},  // no arc is on this side or opposite
        {{"DIMRADIUS"}, {"3,15"}, {-1, 0}}, {{"DIMJOGGED"}, {"4,4", "15,15"}, {-1, -1}},
    };
    for (const auto& corner : cases) {
        SCOPED_TRACE(*corner.place.begin());
        Typing t;
        t.app.edit("", [&](EditContext& edit) { edit.add_new_entity(Arc{c, 6, pi, 1.5 * pi}); });
        t.type(corner.command);
        t.pick(0, c + at_angle(1.25 * pi) * 6);
        t.type(corner.place);
        const auto points_at_arc = [&] {
            // Compares directions from the centre, so it doesn't matter how far out the dimension
            // was placed.
            const P shown = unit_towards(c, t.doc().entity(1)->dim()->loc);
            return distance(shown, unit_towards({}, corner.towards)) < 1e-9;
        };
        ASSERT_TRUE(t.doc().entity(1));
        EXPECT_TRUE(points_at_arc());
        t.app.start("GRIP", commands::grip_edit(t.doc(), {1, 0, t.doc().entity(1)->dim()->loc}));
        // Drags the grip to the last point typed before, since DIMJOGGED takes two points.
        // Dragging must choose the same side as placing.
        t.type({*(corner.place.end() - 1)});
        EXPECT_TRUE(points_at_arc()) << "once it was dragged there";
    }
}

TEST(Scale, BeyondAllMeasureIsRefused) {
    Typing t;
    t.type({"L", "0,0", "10,0", "", "SC", "ALL", "0,0", "1e300"});
    // A second scaling would give 1e601, far beyond the largest double of about 1.8e308. The line
    // keeps its size, and the one undo below reverts the first scaling, so the refused one has
    // left no step.
    t.type({"SC", "ALL", "0,0", "1e300"});
    EXPECT_EQ(t.last_line(), "That input does not work here.");
    EXPECT_EQ(t.shape<Line>(0)->b, (P{1e301, 0}));
    EXPECT_FALSE(t.app.active);
    steps::undo(t.app);
    EXPECT_EQ(t.shape<Line>(0)->b, (P{10, 0}));
}

}  // namespace
}  // namespace quv
