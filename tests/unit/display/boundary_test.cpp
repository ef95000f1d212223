/*
 * Checks how a clicked point becomes the closed loops around it, and how the areas of several
 * clicks merge into one hatch. Tests draw entities into a Plan, search from a point at a given
 * pixel size, and compare the number of loops and their net area with values worked out from the
 * geometry. The pixel size stands for the zoom: it decides which gaps count as closed, and results
 * should otherwise hardly depend on it. The first loop is the outer one, and the loops after it
 * are islands. The AreaList tests gather found areas in Clicks and then probe single points for
 * being filled. Random tests use fixed seeds, so adding or moving a random draw changes the
 * geometry of the draws after it.
 */
#include <gtest/gtest.h>

#include <random>

#include "display/search/area_list.h"
#include "model/geometry/geom.h"
#include "plan.h"

namespace quv::hatch {
namespace {

Pline closed(std::vector<P> points) { return {std::move(points), {}, true}; }
Pline square(double low, double high) {
    return closed({{low, low}, {high, low}, {high, high}, {low, high}});
}
/// Returns a circle around (50, 50) as a single spline.
Spline bed(double r) {
    // This is the cosine of 45 degrees, the weight that a corner control point needs so that a
    // curve of degree 2 follows a quarter circle exactly. With other weights the shape would bulge
    // or flatten, and area_of_bed would no longer match it.
    const double w = std::sqrt(0.5);
    std::vector<P> points;
    for (const P p :
         {P{1, 0}, P{1, 1}, P{0, 1}, P{-1, 1}, P{-1, 0}, P{-1, -1}, P{0, -1}, P{1, -1}, P{1, 0}})
        points.push_back(P{50, 50} + p * r);
    // Nine control points of degree 2 need 9 + 2 + 1 = 12 knots. The doubled inner knots make the
    // four quarter arcs meet exactly on the circle, and the last point repeats the first one to
    // close the curve.
    return {points, 2, {0, 0, 0, 1, 1, 2, 2, 3, 3, 4, 4, 4}, {1, w, 1, w, 1, w, 1, w, 1}};
}
double area_of_bed(double r) { return pi * r * r; }
// The height of 10 is built into the expected areas: a single dot takes a box of 10 by 0.3 * 10,
// which is the 100 * letter in the case with texts.
Text text(P at, const char* words) { return {at, 10, 0, words}; }
// The width must not shift the boundary. The case that uses this expects 5000, exactly half of the
// square, as if the lines were infinitely thin.
Entity wide(Geom geom) {
    Entity entity = entity_of(std::move(geom));
    entity.props.set_number("constantWidth", 3);
    return entity;
}
// The flag is set to false, not left out, and the line still has to reach beyond its two points.
// In the case with construction lines, the points at x = -1 and x = 1 give a side that runs to x =
// 900, so the triangle has 900 * 900 / 2 = 405000.
Entity endless(P a, P b) {
    Entity entity = entity_of(Line{a, b});
    entity.props.set_flag("constructionRay", false);
    return entity;
}

// Entities with a higher order lie on top. A wipeout of order 1 hides a line that has no order
// set, while a line of order 2 stays visible on the wipeout and divides it: 80 * 80 / 2 = 3200.
Entity above(std::int32_t order, Geom geom) {
    Entity entity = entity_of(std::move(geom));
    entity.dorder = order;
    return entity;
}

TEST(Boundary, BelongsToTheAreaThatOneSees) {
    // Of the two dots in the case with texts, only the one outside of the circle becomes a loop.
    // The other lies in an island already, so the count is 3: square, circle and dot.
    constexpr double letter = 0.3;  // smallest width of a text's box, in text heights
    struct Case {
        const char* name;
        std::vector<Entity> entities;
        P point;
        std::size_t loops;  // 0 means that there is no closed area
        // The net area: the outer loop less its islands, plus the islands within islands that are
        // filled again.
        double area;
        double error = 1e-3;  // largest error, as a share of the area
    };
    // Overlapping islands merge: two squares of 400 that share 100 leave out 700 as one loop.
    // Nested ones alternate, so 1e4 - 1600 + 400 has three loops. An object that touches or
    // crosses the wall becomes part of the outer loop. A closed spline counts as a bed: it is an
    // island as a whole, what lies inside it adds no loops, and within another island it is not
    // filled again. That is why a bed inside an inner wall leaves 1e4 - 6400 = 3600, while a
    // circle that sticks out of the bed adds its own 25 * pi.
    std::vector<Case> cases = {
        {"island",
         {entity_of(square(0, 100)), entity_of(Circle{{50, 50}, 10})},
         {20, 20},
         2,
         1e4 - 100 * pi},
        {"in the island",
         {entity_of(square(0, 100)), entity_of(Circle{{50, 50}, 10})},
         {50, 50},
         1,
         100 * pi},
        {"texts",
         {entity_of(square(0, 100)), entity_of(Circle{{50, 50}, 20}),
          entity_of(text({45, 45}, ".")), entity_of(text({10, 10}, "."))},
         {20, 80},
         3,
         1e4 - 400 * pi - 100 * letter,
         5e-3},
        {"islands that overlap",
         {entity_of(square(0, 100)), entity_of(square(20, 40)), entity_of(square(30, 50))},
         {80, 80},
         2,
         1e4 - 700},
        {"islands in islands",
         {entity_of(square(0, 100)), entity_of(square(20, 60)), entity_of(square(30, 50))},
         {80, 80},
         3,
         1e4 - 1600 + 400},
        {"object at the wall",
         {entity_of(square(0, 100)), entity_of(Circle{{10, 50}, 10})},
         {80, 80},
         1,
         1e4 - 100 * pi},
        {"object through the wall",
         {entity_of(square(0, 100)), entity_of(Circle{{0, 50}, 10})},
         {80, 80},
         1,
         1e4 - 50 * pi},
        {"wide lines", {wide(square(0, 100)), wide(Line{{50, 0}, {50, 100}})}, {20, 80}, 1, 5e3},
        {"open polyline that comes back",
         {entity_of(Pline{{{0, 0}, {10, 0}, {0, 0}}, {1, 1}, false})},
         {5, 2},
         1,
         25 * pi},
        {"bed with an edging, a pond and a tree",
         {entity_of(square(0, 100)), entity_of(bed(30)), entity_of(bed(29)), entity_of(bed(9)),
          entity_of(Circle{{60, 60}, 5}), entity_of(text({40, 40}, "."))},
         {5, 5},
         2,
         1e4 - area_of_bed(30)},
        {"in that bed",
         {entity_of(square(0, 100)), entity_of(bed(30)), entity_of(bed(9)),
          entity_of(Circle{{50, 50}, 2}), entity_of(Circle{{50, 70}, 5})},
         {30, 50},
         3,
         area_of_bed(30) - area_of_bed(9) - 25 * pi},
        {"bed within a wall, and a tree",
         {entity_of(square(0, 100)), entity_of(square(10, 90)), entity_of(bed(30)),
          entity_of(Circle{{50, 50}, 5})},
         {5, 5},
         2,
         3600},
        {"bed within a wall, partly under a tree",
         {entity_of(square(0, 100)), entity_of(square(10, 90)), entity_of(bed(20)),
          entity_of(Circle{{70, 50}, 5})},
         {5, 5},
         3,
         3600 + 25 * pi},
        {"text within a wall, at the edge of a table",
         {entity_of(square(0, 100)), entity_of(square(10, 90)), entity_of(Circle{{50, 50}, 10}),
          entity_of(text({59, 50}, "."))},
         {5, 5},
         3,
         3600 + 100 * pi},
        {"bed of two curves",
         {entity_of(square(0, 100)), entity_of(Spline{{{20, 50}, {20, 80}, {80, 80}, {80, 50}}}),
          entity_of(Spline{{{20, 50}, {20, 20}, {80, 20}, {80, 50}}})},
         {5, 5},
         1,
         1e4},
        {"donut",
         {entity_of(square(0, 100)), entity_of(Donut{{50, 50}, 10, 20})},
         {10, 10},
         2,
         1e4 - 400 * pi},
        {"in a solid", {entity_of(Solid{{{0, 0}, {9, 0}, {0, 9}, {9, 9}}})}, {4, 5}, 1, 81},
        {"round column in an enlarged block",
         {entity_of(reference("column", {5, 5}, 200))},
         {5, 5},
         1,
         pi * 0.04},
        {"block with a hatch and a dimension",
         {entity_of(reference("hatched", {5, 5}))},
         {50, 50},
         1,
         1e4},
        {"construction lines",
         {endless({-1, 0}, {1, 0}), endless({0, -1}, {0, 1}), endless({900, 0}, {0, 900})},
         {300, 300},
         1,
         405000},
        {"on a wipeout",
         {entity_of(square(0, 100)), entity_of(Line{{50, 0}, {50, 100}}),
          above(1, Wipeout{{{10, 10}, {90, 10}, {90, 90}, {10, 90}}}),
          above(2, Line{{10, 50}, {90, 50}})},
         {45, 20},
         1,
         3200},
        {"on a symbol that was inserted twice",
         {entity_of(square(0, 100)), entity_of(reference("symbol")),
          entity_of(reference("symbol"))},
         {40, 40},
         1,
         1600},
        {"open", {entity_of(Line{{0, 0}, {9, 0}}), entity_of(Line{{9, 0}, {9, 9}})}, {8, 1}, 0, 0},
        {"open, with a damaged coordinate",
         {entity_of(Line{{0, 0}, {1.7e308, 0}}), entity_of(Line{{9, 0}, {9, 9}})},
         {8, 1},
         0,
         0},
        {"nothing there", {}, {0, 0}, 0, 0},
    };
    // The outline of a wall has 400 slits, each narrower than a pixel.
    std::vector<P> creeks{{100, 100}, {0, 100}};
    // Each slit is a triangle 0.002 wide and 20 deep, so it takes 0.02 from the area. All 400 take
    // 8 together, which stays within the permitted error of 1e4 * 1e-3 = 10.
    for (int i = 0; i < 400; ++i) {
        const P mouth{i * 0.25, 0};
        creeks.insert(creeks.end(), {mouth, mouth + P{0.001, 20}, mouth + P{0.002, 0}});
    }
    // The bottom right corner comes last because the slits run from left to right along the
    // bottom. The first mouth, at x = 0, serves as the bottom left corner.
    creeks.emplace_back(100, 0);
    cases.push_back({"among creeks", {entity_of(closed(creeks))}, {20, 80}, 1, 1e4});
    // The hatch ends in the middle of the square and the dimension is placed at its centre.
    // Neither may act as a wall, so the case with this block expects the full 1e4.
    Hatch lines;
    lines.loops = {{{0, 0}, {50, 0}, {50, 100}, {0, 100}}};
    Dim dimension;
    dimension.b = {100, 0};
    dimension.loc = {50, 50};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Plan plan;
        // A radius of 0.001 enlarged 200 times is 0.2, which gives the expected area of pi * 0.04.
        // The circle has to be resolved at its size in the drawing, not at its size in the block.
        plan.put_block("column", {entity_of(Circle{{}, 0.001})});
        // The wipeout follows the line and hides its middle part. With two references at the same
        // place, the line of the second one lies over the first wipeout but under its own, so the
        // click finds the undivided wipeout of 40 * 40 = 1600.
        plan.put_block("symbol", {entity_of(Line{{50, 0}, {50, 100}}),
                                  entity_of(Wipeout{{{30, 30}, {70, 30}, {70, 70}, {30, 70}}})});
        plan.put_block("hatched", {entity_of(square(0, 100)), entity_of(Shared<Hatch>(lines)),
                                   entity_of(Shared<Dim>(dimension))});
        for (const Entity& entity : c.entities) plan.document.push_entity(entity);
        for (const double pixel : {0.001, 0.01, 0.1}) {
            // The column has an area of about 0.13 and a radius of only two pixels at the coarsest
            // zoom, too coarse for the permitted error. The cases without a closed area have an
            // area of 0 and skip that zoom as well.
            if (c.area < 1 && pixel > 0.01) continue;
            SCOPED_TRACE(pixel);
            const auto found = plan.search(c.point, pixel);
            // A failed ASSERT leaves the whole test function, so the cases after it don't run.
            // Comparing with c.loops > 0 covers both kinds of cases; the next line then skips
            // those in which rightly nothing was found.
            ASSERT_EQ(bool(found), c.loops > 0) << found.reason();
            if (!found) continue;
            EXPECT_EQ(found->loops.size(), c.loops);
            EXPECT_NEAR(net_area(found->loops), c.area, c.area * c.error);
        }
    }
}

/// Lines may end just short of a wall, here the sides of a closet. Such gaps must count as closed
/// if they can't be seen.
TEST(Boundary, EndsWhereLinesSeemToMeet) {
    // The pixel size below is 0.1, so the largest gap is half a pixel.
    for (const double gap : {0.0, 0.01, 0.05}) {
        SCOPED_TRACE(gap);
        Plan plan;
        plan.add(square(0, 100));
        // The polyline is open at the top, and the wall at y = 100 has to close it. The closet
        // measures 40 * 40 = 1600, which leaves 8400 for the room. If a gap counted as open, both
        // searches would give the same area of about 1e4.
        plan.add(Pline{{{30, 100 - gap}, {30, 60}, {70, 60}, {70, 100 - gap}}, {}, false});
        const auto room = plan.search({10, 50}, 0.1), closet = plan.search({50, 80}, 0.1);
        ASSERT_TRUE(room && closet);
        EXPECT_NEAR(net_area(room->loops), 8400, 10);
        EXPECT_NEAR(net_area(closet->loops), 1600, 10);
    }
}

/// Lines may end just short of a curve, here the sides of a bay window at a round tower. Such gaps
/// must count as closed if they can't be seen.
TEST(Boundary, EndsWhereLinesSeemToMeetCurves) {
    constexpr double r = 20, pixel = 0.1;
    // The gaps are in pixels and lie on both sides of the limit of three quarters: 0.6 must still
    // be closed, 0.9 must not.
    for (const double gap : {0.0, 0.3, 0.6, 0.9}) {
        SCOPED_TRACE(gap);
        Plan plan;
        plan.add(Circle{{}, r});
        // Gives a point by its angle and its distance from the circle; a negative distance lies
        // within the tower.
        const auto at = [](double angle, double away) { return at_angle(angle) * (r + away); };
        plan.add(Pline{{at(0.3, gap * pixel), at(0.3, 9), at(0.6, 9), at(0.6, gap * pixel)}});
        // With an open gap, the bay window is connected to the endless space around the tower, so
        // the search has to fail instead of returning a larger area.
        EXPECT_EQ(bool(plan.search(at(0.45, 5), pixel)), gap < 0.75);
        // A point just inside the circle lies in the tower, so the search finds the tower.
        EXPECT_TRUE(plan.search(at(0.123, -0.1 * pixel), pixel));
    }
}

TEST(Boundary, LeavesPlacesOutOnlyForHatches) {
    Plan plan;
    plan.add(square(0, 100));
    plan.add(text({10, 10}, "Hall"));
    // The text is an island for a hatch, which must not run through the words, but an outline that
    // measures the hall ignores it.
    EXPECT_EQ(plan.search({50, 50}, 0.1, AreaUse::Hatch)->loops.size(), 2u);
    EXPECT_EQ(plan.search({50, 50}, 0.1, AreaUse::Outline)->loops.size(), 1u);
    for (const double r : {30, 20}) plan.add(bed(r));
    // The equal counts stem from different loops. A hatch has the square, the text and the outer
    // bed, whose inside is left alone. An outline has the square and both beds, but no text.
    EXPECT_EQ(plan.search({5, 50}, 0.1, AreaUse::Hatch)->loops.size(), 3u);
    EXPECT_EQ(plan.search({5, 50}, 0.1, AreaUse::Outline)->loops.size(), 3u);
}

/// A field was measured to the millimetre, and one of its sides is a half circle. The boundary must
/// have all corners of its outline, even those where the direction hardly changes.
TEST(Boundary, OfAnOutlineKeepsMeasuredCorners) {
    // The second place has coordinates in the tens of millions, where corners that deviate by
    // 0.003 are easily lost to rounding.
    for (const P place : {P{}, P{32'450'000, 5'400'000}}) {
        Plan plan;
        std::vector<P> field{{0, 0},     {250, -0.004},  {500, 0},
                             {500, 300}, {500.004, 300}, {500, 500}};
        // Every second corner on the top side lies 0.003 higher, far less than the pixel size of 1
        // that is used below. Simplifying the outline to what can be seen would remove these
        // corners.
        for (int i = 1; i < 50; ++i) field.push_back({500 - i * 10.0, 500 + i % 2 * 0.003});
        field.push_back({0, 500});
        for (P& corner : field) corner = corner + place;
        // The left side stays open here, and the arc closes it. The polyline must not be closed,
        // or its straight side would cut off the half circle.
        plan.add(Pline{field, {}, false});
        plan.add(Arc{place + P{0, 250}, 250, pi / 2, 3 * pi / 2});
        // The area function joins the last corner to the first one by a straight line, which is
        // the diameter of the arc. Adding half of a disc with radius 250 gives the whole field.
        const double exact = geom::polygon_area_signed(field) + pi * 250 * 250 / 2;
        const auto found = plan.search(place + P{100, 100}, 1, AreaUse::Outline);
        ASSERT_TRUE(found) << found.reason();
        EXPECT_NEAR(net_area(found->loops), exact, 0.5);
        // A hatch needs only the visible shape, so its outer loop must have less than a third of
        // the points.
        EXPECT_LT(plan.search(place + P{100, 100}, 1, AreaUse::Hatch)->loops.front().size(),
                  found->loops.front().size() / 3);
    }
}

TEST(Boundary, IsFoundAroundAThousandShrubs) {
    Plan lawn;
    std::vector<P> leaves;
    // The 40 points are 9 degrees apart on a circle of radius 1. With the bulge of 0.8, each side
    // becomes a small arc that is about one pixel wide at the pixel size used below.
    for (int i = 0; i < 40; ++i) leaves.push_back(at_angle(i * pi / 20));
    lawn.put_block("Shrub", {entity_of(Pline{leaves, std::vector(40, 0.8), true})});
    for (int i = 0; i < 1600; ++i) {
        // The shrubs stand 3 apart, and their leaves reach only slightly beyond the radius of 1,
        // so free space remains between them and along the wall. The division i / 40 must stay a
        // whole number to give the row.
        lawn.add(reference("Shrub", {i % 40 * 3.0 + 2, i / 40 * 3.0 + 2}));
    }
    lawn.add(square(0, 121));
    const auto found = lawn.search({0.5, 0.5}, 0.15);
    ASSERT_TRUE(found) << found.reason();
    EXPECT_NEAR(geom::polygon_area_signed(found->loops.front()), 121 * 121, 1);
}

TEST(Boundary, IsNotSoughtAmongTooManyLines) {
    Plan plan;
    constexpr int in_row = 750;
    std::vector<P> points;
    // The 200,002 points make 200,001 segments, each about 0.7 long and so several pixels at a
    // pixel size of 0.1. The count has to exceed what the search accepts, or the first expectation
    // fails.
    for (int i = 0; i <= 200'001; ++i) {  // a zigzag line with many rows
        const int row = i / in_row, place = i % in_row;
        // Odd rows run backwards, so each row begins at the x where the last one ended and no long
        // line crosses the rows.
        const int x = row % 2 == 0 ? place : in_row - 1 - place;
        points.push_back({0.5 * x - 140, row + 0.5 * (place % 2) - 140});
    }
    plan.add(Pline{points, {}, false});
    plan.add(square(-500, 500));
    EXPECT_EQ(plan.search({50, 50}, 0.1).reason(),
              "Too many objects near there to search. Zoom in or use the Select option.");
    // Seen from afar, the zigzag line is a small speck in the square, and the square is found.
    EXPECT_NEAR(net_area(plan.search({300, 300}, 250)->loops), 1e6, 1);
    // At this zoom, the lines reach out of the view.
    EXPECT_EQ(plan.search({50, 50}, 0.01).reason(),
              "No closed boundary in view. Make sure the area is fully closed, or use the Select "
              "option.");
}

/// When the whole town is in view, most of its lines are shorter than a pixel. They must not
/// disturb the search.
TEST(Boundary, IsFoundAmongLinesTooSmallToBeSeen) {
    std::vector<P> points;
    // There are as many segments as in the zigzag line of the test above, which is refused at the
    // same pixel size. Here a hundred of them fit into one pixel, so they must not count towards
    // that limit.
    for (int i = 0; i <= 200'001; ++i) points.push_back({i * 1e-3, i % 2 * 1e-3});
    Plan plan;
    plan.add(Pline{points, {}, false});
    plan.add(square(-500, 500));
    const auto found = plan.search({50, 50}, 0.1);
    ASSERT_TRUE(found);
    EXPECT_NEAR(net_area(found->loops), 1e6, 1);
}

/// The streets of a town are one area, which surrounds all houses. When the whole town is in view,
/// each house is only a few pixels large.
TEST(Boundary, IsFoundAroundAWholeTown) {
    constexpr int in_row = 300;
    Plan town;
    for (int i = 0; i < in_row * in_row; ++i) {
        // Each house fills 4 by 4 of a cell of 10 by 10, so 100 - 16 remains per cell. The offset
        // of 3 keeps the outer houses away from the wall, and the click at (1, 1) in the street.
        const P at{i % in_row * 10.0 + 3, i / in_row * 10.0 + 3};
        town.add(closed({at, at + P{4, 0}, at + P{4, 4}, at + P{0, 4}}));
    }
    town.add(square(0, in_row * 10));
    for (const double pixel : {0.1, 1.0}) {
        const auto found = town.search({1, 1}, pixel);
        ASSERT_TRUE(found) << found.reason();
        EXPECT_NEAR(net_area(found->loops), in_row * in_row * (100 - 16), 1);
    }
}

/// When the user zooms out, a lot is only a few pixels large, and the strip beside its house is
/// narrower than a pixel. The search must succeed at every zoom, even from points on the edge and
/// in the corners.
TEST(Boundary, IsFoundFromEveryPlaceAtEveryZoom) {
    Plan plan;
    plan.add(square(0, 25));
    // The house leaves a strip of 0.4 on its left. At a pixel size of 8, that is a twentieth of a
    // pixel, and the whole lot is about three pixels wide.
    plan.add(closed({{0.4, 6.5}, {16, 6.5}, {16, 15.5}, {0.4, 15.5}}));
    plan.add(Circle{{20, 20}, 1.5});
    const double lot = 625 - 15.6 * 9 - pi * 2.25;
    for (const double pixel : {0.01, 0.1, 1.0, 8.0}) {
        // The point (0.2, 10) lies in the narrow strip; the others lie in the open, in two
        // corners, on an edge and just beside a corner. All must give the same net area.
        for (const P point : {P{20, 4}, {0.2, 10}, {0, 0}, {25, 25}, {12.5, 0}, {24.99, 0.01}}) {
            SCOPED_TRACE(::testing::Message() << pixel << ": " << point.x << ", " << point.y);
            const auto found = plan.search(point, pixel);
            ASSERT_TRUE(found);
            EXPECT_NEAR(net_area(found->loops), lot, 0.1);
        }
    }
}

TEST(Boundary, MayConsistOfManySmallObjects) {
    Plan garden;
    garden.put_block("Stone", {entity_of(square(-1, 1))});
    for (int i = 0; i < 100; ++i) {
        // The 25 stones of a side are 2 wide and lie 2 apart, from -25 to 23, so they touch. The
        // place at 25 is left to the first stone of the next side, which avoids duplicates at the
        // corners. The whole-number division i / 25 picks the side.
        const double on_side = 2 * (i % 25) - 25, side = i / 25 * pi / 2;
        const P way = at_angle(side);
        garden.add(reference("Stone", way * on_side - left_of(way) * 25));
    }
    for (const double pixel : {0.1, 1.0}) {
        const auto found = garden.search({3, 4}, pixel);
        ASSERT_TRUE(found) << found.reason();
        // The centres of the stones lie 25 from the middle and the stones reach 1 inwards, so the
        // inner square spans -24 to 24.
        EXPECT_NEAR(net_area(found->loops), 48 * 48, 1e-3);
    }
}

/// In a block, a wipeout hides the objects that come before it in the list, and none after it.
/// Closed objects in an attached drawing are islands, like closed objects outside of blocks. Closed
/// objects in other blocks are no islands.
TEST(Boundary, IsTheSameInABlock) {
    const Pline room = square(0, 100), shaft = square(40, 60);
    const Wipeout cover{{{30, 30}, {70, 30}, {70, 70}, {30, 70}}};
    const struct {
        std::vector<Entity> entities;
        P point;
        // The second value is for a plain block, in which the shaft is no island. It defaults to
        // the first one where the shaft makes no difference, such as for a click in the shaft
        // itself.
        double area, without_islands = area;
    } cases[] = {
        {{entity_of(room), entity_of(shaft)}, {10, 10}, 9600, 1e4},
        {{entity_of(room), entity_of(shaft)}, {50, 50}, 400},
        {{entity_of(room), entity_of(shaft), entity_of(cover)}, {35, 35}, 1600},
        {{entity_of(room), entity_of(cover), entity_of(shaft)}, {50, 50}, 400},
        {{entity_of(room), entity_of(cover), entity_of(shaft)}, {35, 35}, 1200, 1600},
    };
    for (const auto& c : cases) {
        for (const bool attached : {false, true}) {
            Block inner, outer;
            // Each block gets a different key, so either one has to be enough to mark a block as
            // an attached drawing. The mark has to hold through both levels of nesting.
            if (attached) {
                inner.kept.set_text("xrefFile", "inner.quvcad");
                outer.kept.set_text("xrefPath", "outer.quvcad");
            }
            inner.entities = c.entities;
            outer.entities = {entity_of(Insert{.name = "inner", .p = {5, 5}})};
            Plan plan;
            plan.document.blocks.put("inner", Shared<Block>(std::move(inner)));
            plan.document.blocks.put("outer", Shared<Block>(std::move(outer)));
            plan.add(Insert{.name = "outer", .p = {1000, 0}, .sx = 2, .sy = 2});
            // Follows the same path as the entities: the inner block is moved by (5, 5), then the
            // outer one doubles everything and moves it by (1000, 0). Lengths double, so the areas
            // below are multiplied by 4.
            const P point = P{1000, 0} + (c.point + P{5, 5}) * 2;
            const auto found = plan.search(point, 0.5);
            ASSERT_TRUE(found);
            EXPECT_NEAR(net_area(found->loops), 4 * (attached ? c.area : c.without_islands), 1e-3)
                << point.x;
        }
    }
}

/// A small file can contain nested references to an empty block that multiply to billions.
TEST(Boundary, IsFoundAmongReferencesThatLeadNowhere) {
    Plan plan;
    plan.put_block("0", {});
    // Each level refers 12 times to the one below, so block 39 stands for 12 to the power of 39
    // references to the empty block. The search can finish only if it doesn't follow each of them.
    for (int level = 1; level < 40; ++level) {
        std::vector<Entity> references;
        for (int i = 0; i < 12; ++i)
            references.push_back(entity_of(reference(std::to_string(level - 1), P(i, i % 3))));
        plan.put_block(std::to_string(level), std::move(references));
    }
    plan.add(reference("39"));
    plan.add(square(-10, 90));
    const auto found = plan.search({20, 7}, 0.5);
    ASSERT_TRUE(found);
    EXPECT_NEAR(net_area(found->loops), 1e4, 1e-3);
}

/// A house with random rooms. Each wall is drawn as two lines. At the corners, these lines have
/// gaps or overlap. The walls have niches for doors.
class House {
  public:
    explicit House(unsigned seed) : random_(seed) {
        // The position is drawn here and not in the initializer list, since between needs random_
        // to be ready and place_ is declared after it. The rooms are kept in the upright
        // coordinates of the house; place_ is applied only to points that leave the class.
        place_ = Affine::move({between(-5e6, 5e6), between(-5e6, 5e6)}) *
                 Affine::rotate({}, between(0, 3));
        divide(BBox{{0, 0}, {3000, 2000}});
    }
    double between(double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }
    P somewhere_in(const BBox& room) {
        // Rooms are at least 250 wide, so taking 30 from each side leaves a valid box. The
        // distance of 30 is five times the largest pixel size used with houses, which keeps the
        // point clear of the walls.
        const BBox inner = room.grown(-30);
        return place_({between(inner.min.x, inner.max.x), between(inner.min.y, inner.max.y)});
    }
    void draw(Plan& plan, double gap) {
        for (const BBox& room : rooms) {
            // The corners run counterclockwise, so the inside of the room is on the left of each
            // wall. draw_wall relies on this to place the niches outside.
            const P corners[] = {
                room.min, {room.max.x, room.min.y}, room.max, {room.min.x, room.max.y}};
            for (int i = 0; i < 4; ++i) draw_wall(plan, corners[i], corners[(i + 1) % 4], gap);
        }
    }
    std::vector<BBox> rooms;

  private:
    // Cuts a part across its longer side until no side reaches 700, and leaves a strip for the
    // wall between the halves. The parts left at the end become the rooms.
    void divide(const BBox& part) {
        const bool across = part.width() > part.height();
        if (std::max(part.width(), part.height()) < 700) {
            rooms.push_back(part);
            return;
        }
        // A wall is at least 10 thick, so that niches 5 deep from the rooms on both sides don't
        // cross.
        const double wall = between(10, 30);
        BBox one = part, other = part;
        if (across) {
            // The first half keeps at least 250, and the other at least 280 less a wall of up to
            // 30, so 250 too. Since the part is at least 700 long, the range for the cut is never
            // empty.
            one.max.x = between(part.min.x + 250, part.max.x - 280);
            other.min.x = one.max.x + wall;
        } else {
            one.max.y = between(part.min.y + 250, part.max.y - 280);
            other.min.y = one.max.y + wall;
        }
        divide(one);
        divide(other);
    }
    void draw_wall(Plan& plan, P a, P b, double gap) {
        // The left side is the room, so the factor of -5 moves the niche into the wall. Each niche
        // adds 5 * 90 to the area of the room.
        const P way = unit_towards(a, b), aside = left_of(way) * -5;
        // The niche fits into the shortest wall of 250: it begins at 125 at most and ends at 215.
        const P door = a + (b - a) * between(0.2, 0.5), frame = door + way * 90;
        const std::pair<P, P> lines[] = {{a, door},
                                         {door, door + aside},
                                         {door + aside, frame + aside},
                                         {frame + aside, frame},
                                         {frame, b}};
        for (const auto& [from, to] : lines) {
            // Each end moves along its own line by up to half of the gap, either short of the
            // corner or beyond it. The lines stay in place sideways, so the area hardly changes.
            const P short_of = unit_towards(from, to) * (gap / 2);
            plan.add(Line{place_(from + short_of * between(-1, 1)),
                          place_(to + short_of * between(-1, 1))});
        }
    }

    std::mt19937 random_;
    Affine place_;
};

TEST(Boundary, IsTheSameFromNearAndFromAfar) {
    for (unsigned seed = 0; seed < 12; ++seed) {
        House house(seed);
        Plan plan;
        const double gap = seed % 3 == 0 ? 0 : 0.1 * (seed % 3);
        house.draw(plan, gap);
        // The scene is built once, after the last line was added, and all rooms are searched in
        // it. Lines added later would need another rebuild.
        plan.scene.rebuild(plan.document, {});
        for (const BBox& room : house.rooms) {
            // Drawing the logarithm spreads the zooms evenly between near and far. The smallest
            // pixel size of 0.3 closes gaps below 0.225, so the largest gap of 0.2 is closed at
            // every zoom.
            const double pixel = std::exp(house.between(std::log(0.3), std::log(6)));
            SCOPED_TRACE(::testing::Message() << "seed " << seed << ", pixel " << pixel);
            const auto found = boundary_at_point({plan.document, plan.scene, plan.blocks, pixel},
                                                 house.somewhere_in(room), AreaUse::Outline);
            ASSERT_TRUE(found);
            // The walls' four niches add 4 * 5 * 90 = 1800 to the room.
            const double area = room.width() * room.height() + 4 * 5 * 90;
            EXPECT_EQ(found->loops.size(), 1u);
            EXPECT_NEAR(net_area(found->loops), area, 1 + gap * (room.width() + room.height()));
        }
    }
}

/// Among thousands of lines, the search follows only those around the free space at the clicked
/// point. Here they are the walls of a hall. A chamber behind a narrow door belongs to the same
/// area. A gap between two ends of lines counts as closed if it is narrower than three quarters of
/// a pixel.
TEST(Boundary, GoesOnThroughNarrowPassages) {
    const auto area_with = [](double door, double gap, double pixel) {
        constexpr P place{5e6 + 0.3, 4e6 + 0.7};
        Plan plan;
        // Leaves an opening centred on the middle point. With an opening of 0, the two lines meet
        // there.
        const auto add_wall = [&](P from, P to, P middle, double opening) {
            const P half = unit_towards(from, to) * (opening / 2);
            plan.add(Line{place + from, place + middle - half});
            plan.add(Line{place + middle + half, place + to});
        };
        const P hall[]{{0, 0}, {400, 0}, {400, 200}, {0, 200}};
        for (int i = 0; i < 4; ++i)
            add_wall(hall[i], hall[(i + 1) % 4], midpoint(hall[i], hall[(i + 1) % 4]), gap);
        for (const double wall : {0.0, 10.0}) {  // both sides of the chamber's walls
            // The chamber stands on the bottom wall of the hall. Its outer side measures 100 by
            // 100, which is taken from the hall; its inner side measures 80 by 90.
            const P low{250 + wall, 0}, high{350 - wall, 100 - wall};
            add_wall(low, {low.x, high.y}, {low.x, 50}, door);
            plan.add(Line{place + P{low.x, high.y}, place + high});
            plan.add(Line{place + high, place + P{high.x, 0}});
        }
        // These lines join both sides of the wall at the door. Without them, an open door would
        // lead into the hollow space of the wall as well.
        for (const double side : {50 - door / 2, 50 + door / 2})
            plan.add(Line{place + P{250, side}, place + P{260, side}});
        plan.add(Line{place + P{200, 200}, place + P{200, 500}});
        for (int i = 0; i < 2999; ++i) {  // thousands of short lines outside of the house
            const P at = place + P{200, 500 - 0.1 * i};
            plan.add(Line{at, at + P{0.5 + i % 7, 0}});
        }
        const auto found = plan.search(place + P{50, 60}, pixel, AreaUse::Outline);
        // A failed search gives 0, which is far from any expected area and so fails the check.
        return found ? net_area(found->loops) : 0;
    };
    constexpr double hall = 400 * 200 - 100 * 100, chamber = 80 * 90;
    // The error must stay well below the 7200 of the chamber, or the check couldn't tell whether
    // the search went through the door.
    constexpr double error = 1000;  // gaps are closed with an error of up to a pixel
    for (const double pixel : {1.0, 2.0}) {
        for (const double gap : {0.0, 0.7 * pixel}) {
            SCOPED_TRACE(::testing::Message() << "pixel " << pixel << ", gap " << gap);
            EXPECT_NEAR(area_with(0.7 * pixel, gap, pixel), hall, error);
            EXPECT_NEAR(area_with(0.8 * pixel, gap, pixel), hall + chamber, error);
            EXPECT_NEAR(area_with(1.5 * pixel, gap, pixel), hall + chamber, error);
        }
    }
}

TEST(Boundary, FollowsCirclesAsFinelyAsTheyDeserve) {
    std::mt19937 random(1);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random);
    };
    for (int i = 0; i < 200; ++i) {
        const P center{between(-5e6, 5e6), between(-5e6, 5e6)}, way = at_angle(between(0, 6));
        // The line cuts the circle at most 0.8 r from the centre. The click lies beyond the cut,
        // between 0.05 r past it and 0.95 r, so it always falls into the same piece.
        const double r = std::exp(between(0, 9)), cut = between(-0.8, 0.8) * r;
        Plan plan;
        plan.add(Circle{center, r});
        const P middle = center + way * cut;
        // Half the line is as long as the radius, so it reaches the circle at every distance from
        // the centre.
        plan.add(Line{middle - left_of(way) * r, middle + left_of(way) * r});
        const double pixel = r / between(15, 3000);
        SCOPED_TRACE(::testing::Message() << "radius " << r << ", pixel " << pixel);
        const auto found = plan.search(center + way * between(cut + 0.05 * r, 0.95 * r), pixel);
        ASSERT_TRUE(found);
        // This is the area of a circular segment. A cut of 0 gives half of the disc, r * r * pi /
        // 2, and a negative cut gives the larger piece.
        const double area = r * r * std::acos(cut / r) - cut * std::sqrt(r * r - cut * cut);
        EXPECT_NEAR(net_area(found->loops), area, 1e-3 * area);
    }
}

/// The loops that a hatch has after several clicks in a single command.
struct Clicks : Plan {
    std::vector<Loop> loops;

    // Asks is_included before adding, since the area would be part of the loops afterwards. The
    // ASSERT leaves only this method: after a failed search, the caller goes on with unchanged
    // loops.
    void click(P point, double pixel) {
        const auto area = search(point, pixel);
        ASSERT_TRUE(area) << area.reason();
        EXPECT_FALSE(is_included(loops, *area));
        add_area(loops, *area);
    }
};

TEST(AreaList, FillsARoomThatHasGrownBeyondItsHatch) {
    Clicks room;
    room.add(closed({{0, 0}, {100, 0}, {100, 30}, {0, 30}}));
    const Loop old{{0, 0}, {50, 0}, {50, 30}, {0, 30}};
    for (const P click : {P{20, 15}, P{70, 15}}) {
        // Each click starts from the old hatch, which covers the left half. A click in that half
        // must still count as new, because the area found is larger than the hatch, and must fill
        // the rest instead of emptying the old part.
        room.loops = {old};
        room.click(click, 0.1);
        for (const P place : {P{20, 15}, P{70, 15}})
            EXPECT_TRUE(point_in_loops(room.loops, place)) << place.x << " after " << click.x;
    }
}

TEST(AreaList, IsFilledWhereSomebodyHasClicked) {
    const auto wall = [](P a, P b) { return entity_of(Line{a, b}); };
    // The column consists of four single lines, not of one closed object, so it is no island when
    // the floor is clicked. Whether it stays filled therefore depends on the order of the clicks:
    // column first leaves both filled, while a click on the column after the floor takes it out.
    const std::vector<Entity> column{wall({40, 40}, {60, 40}), wall({60, 40}, {60, 60}),
                                     wall({60, 60}, {40, 60}), wall({40, 60}, {40, 40})};
    const auto with = [](std::vector<Entity> all, std::vector<Entity> more) {
        all.insert(all.end(), more.begin(), more.end());
        return all;
    };
    const Entity floor = entity_of(square(0, 100)), pipe = entity_of(Circle{{50, 50}, 5});
    const struct {
        const char* name;
        std::vector<Entity> entities;
        double pixel;
        std::vector<P> clicks, filled, empty;
    } cases[] = {
        {"plaster",
         {entity_of(square(0, 12000)), entity_of(square(15, 11985)), entity_of(square(380, 11620))},
         0.4,
         {{7, 5000}},
         {{7, 5000}, {5000, 11993}, {5000, 5000}},
         {{200, 5000}}},
        {"two plasterboards",
         {entity_of(closed({{0, 0}, {10000, 0}, {10000, 12}, {0, 12}})),
          entity_of(closed({{0, 12}, {10000, 12}, {10000, 24}, {0, 24}}))},
         0.4,
         {{5000, 6}, {5000, 18}},
         {{100, 6}, {9000, 18}},
         {}},
        {"duct",
         {entity_of(Circle{{}, 100}), entity_of(Circle{{}, 99})},
         0.05,
         {{99.5, 0}},
         {{0, 99.5}, {-99.5, 0}},
         {{0, 0}, {98, 0}}},
        {"bathtub",
         {entity_of(closed({{0, 0}, {2000, 0}, {2000, 900}, {0, 900}})),
          entity_of(Ellipse{{1000, 450}, 500, 200, 0, {}, {}})},
         2,
         {{100, 100}},
         {{1900, 800}, {1000, 700}},
         {{1000, 450}, {1400, 450}}},
        {"column before its floor",
         with(column, {floor}),
         0.1,
         {{45, 45}, {10, 10}},
         {{50, 50}, {80, 80}},
         {}},
        {"column after its floor",
         with(column, {floor}),
         0.1,
         {{10, 10}, {45, 45}},
         {{80, 80}},
         {{50, 50}}},
        {"column around a pipe",
         with(column, {floor, pipe}),
         0.1,
         {{45, 45}, {10, 10}},
         {{45, 45}, {80, 80}},
         {{50, 50}}},
        {"column and its pipe",
         with(column, {floor, pipe}),
         0.1,
         {{45, 45}, {50, 50}, {10, 10}},
         {{45, 45}, {50, 50}, {80, 80}},
         {}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.name);
        Clicks plan;
        for (const Entity& entity : c.entities) plan.document.push_entity(entity);
        for (const P click : c.clicks) plan.click(click, c.pixel);
        for (const P place : c.filled) EXPECT_TRUE(point_in_loops(plan.loops, place)) << place.x;
        for (const P place : c.empty) EXPECT_FALSE(point_in_loops(plan.loops, place)) << place.x;
    }
}

/// A house with a wall of several thin layers, each at least a tenth of a millimetre thick. Clicks
/// fill the layers in a random order. Tests houses near the origin and in survey coordinates.
TEST(AreaList, TellsThinAreasApart) {
    std::mt19937 random(1);
    const auto between = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random);
    };
    for (int i = 0; i < 30; ++i) {
        // The logarithm is drawn evenly, so that thin layers are tested as often as thick ones.
        const double thin = std::exp(between(std::log(0.1), std::log(20)));
        const Affine place = Affine::move(i % 2 == 0 ? P{} : P{5e9, 5.3e9}) *
                             Affine::rotate({}, i % 3 == 0 ? 0 : between(0, 6));
        SCOPED_TRACE(::testing::Message() << i << ": " << thin);
        Clicks house;
        const auto around = [&](double out) {
            // Every fourth house is round. The argument is the distance by which an outline lies
            // outside of the innermost one.
            if (i % 4 == 3) return house.add(Circle{place(P{}), 4000 + out});
            std::vector<P> corners{{-6000 - out, -5000 - out},
                                   {6000 + out, -5000 - out},
                                   {6000 + out, 5000 + out},
                                   {-6000 - out, 5000 + out}};
            for (P& p : corners) p = place(p);
            return house.add(closed(corners));
        };
        // Returns a point in a layer of the wall. Layer 0 is the innermost one.
        const auto in_layer = [&](int layer) {
            // Aims at the middle of the layer at the bottom of the house: for layer 1, half a
            // layer below the innermost outline. On the round house, a step of 10 sideways shifts
            // the wall by only 10 * 10 / 8000 = 0.0125, less than half of the thinnest layer, so
            // the point stays in its layer.
            const double y = i % 4 == 3 ? -4000 : -5000;
            return place(P{between(-10, 10), y - (layer - 0.5) * thin});
        };
        for (int layer = 0; layer < 4; ++layer) around(layer * thin);
        std::vector<int> order{0, 1, 2, 3};
        std::shuffle(order.begin(), order.end(), random);
        std::vector<bool> filled(5);  // the last one lies outside of the wall and stays empty
        for (const int layer : order) {
            // The clicked area is in the hatch already if its layer is filled and the next one
            // outside is not. For example, a click on layer 2 fills 2 and 0, so a click on 0
            // brings nothing new. If layer 1 was filled in between, the same click on 0 takes that
            // layer out.
            const bool again = filled[layer] && !filled[layer + 1];
            const auto area = house.search(in_layer(layer), thin / 8);
            ASSERT_TRUE(area) << area.reason();
            EXPECT_EQ(is_included(house.loops, *area), again) << layer;
            if (again) continue;
            add_area(house.loops, *area);
            // A click fills a layer and every second layer further inside, as islands within
            // islands. If the layer is already filled, the click reverses all of them instead.
            const bool takes_away = filled[layer];
            // If nothing is taken away, each of these layers becomes filled, whatever it was
            // before. Otherwise each one is reversed.
            for (int each = layer; each >= 0; each -= 2)
                filled[each] = !takes_away || !filled[each];
            // Checks all layers after each click, since a click must not disturb the layers that
            // it doesn't reach.
            for (int each = 0; each < 4; ++each) {
                EXPECT_EQ(point_in_loops(house.loops, in_layer(each)), filled[each])
                    << each << " after a click on " << layer;
            }
        }
    }
}

}  // namespace
}  // namespace quv::hatch
