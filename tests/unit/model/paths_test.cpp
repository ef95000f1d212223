/*
 * Checks how geometry becomes a path of straight and arc segments, and what is then computed on
 * such paths: bounds, crossings, pieces, nearest positions and offset copies. Positions on a path
 * are numbers whose whole part selects a segment and whose fraction says how far along it they
 * lie, so 2.5 on the square is the middle of its third side. Case tables feed geometry through
 * path_of, which also samples ellipses and splines, and compare numbers with the shared helpers.
 * Many cases lie near 500000, where rounding errors show that stay hidden near the origin.
 */
#include <gtest/gtest.h>

#include "model/geometry/geom.h"

using namespace quv;

namespace {

constexpr double far = 500000;  // coordinates as large as in site plans

// Runs counterclockwise from the lower left corner. The empty list of bulges makes the sides
// straight, and the closed flag adds the fourth side, so positions go from 0 to 4.
Pline square(P corner = {}, double side = 10) {
    return {{corner, corner + P{side, 0}, corner + P{side, side}, corner + P{0, side}}, {}, true};
}
// Suits only geometry that has a path, because value() throws otherwise. Tests for geometry
// without a path call from_geom_sampled directly.
Path path_of(const Geom& geom) { return path::from_geom_sampled(geom).value(); }

// Doubles near 500000 are about 6e-11 apart, so the default tolerance leaves room for some 17 such
// steps.
void expect_near(P a, P b, double tolerance = 1e-9) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
}

// The order counts, because the lists are compared index by index. The size check must come first:
// it leaves this helper before the loop could read past the end of a shorter list.
void expect_params(const std::vector<double>& found, const std::vector<double>& expected) {
    ASSERT_EQ(found.size(), expected.size());
    for (std::size_t i = 0; i < found.size(); ++i) EXPECT_NEAR(found[i], expected[i], 1e-9);
}

// Adds the bounds of whole segments instead of their end points, so that the part of an arc that
// swells beyond its ends is included.
BBox box_of(const Entity& entity) {
    BBox box;
    for (const PathSeg& segment : path_of(entity.geom).segs) box.add(path::bounds(segment));
    return box;
}

}  // namespace

TEST(Paths, AreTheObjectsThatTheyCameFrom) {
    // The last polyline has two vertices and two bulges of 1, so its two half circles form a full
    // circle. The one before it has an arc between two vertices and a straight side before that.
    const Geom geoms[] = {Line{{far, far}, {far + 1, far}},
                          Circle{{3, 4}, 5},
                          Arc{{1, 1}, 2, 0.5, 4},
                          square(),
                          Pline{{{0, 0}, {1, 0}, {1, 2}}, {0, 1, 0}, false},
                          Pline{{{0, 0}, {10, 0}}, {1, 1}, true}};
    for (const Geom& geom : geoms) {
        const auto course = path::from_geom(geom);
        ASSERT_TRUE(course);
        const Geom back = path::to_geom(*course).value();
        // The same variant index means that a circle comes back as a circle and not, for example,
        // as an arc or a polyline.
        ASSERT_EQ(back.index(), geom.index());
        const auto again = path::from_geom(back);
        ASSERT_EQ(again->segs.size(), course->segs.size());
        EXPECT_EQ(again->closed, course->closed);
        // Steps of 0.25 are exact in binary, so the loop also reaches the end position itself.
        for (double t = 0; t <= course->end(); t += 0.25) expect_near(again->at(t), course->at(t));
        const Path backwards = path::reversed(*course);
        // Position t on the reversed path is position end - t on the original one.
        expect_near(backwards.at(0.25), course->at(course->end() - 0.25));
    }
}

TEST(Paths, BulgesAreArcsThatStartAndEndAtTheirVertices) {
    // Covers half circles in both directions, a flat arc, one of more than half a circle, and two
    // extremes. With the chord of 5 used here, 1e-6 and 1e6 both give a radius of about 1.25
    // million.
    for (const double bulge : {1.0, -1.0, 0.2, -3.0, 1e-6, 1e6}) {
        const P a{far, far}, b{far + 3, far + 4};
        const PathSeg arc = path::bulge_segment(a, b, bulge);
        ASSERT_TRUE(arc.arc);
        // A positive bulge turns counterclockwise, which is a positive sweep.
        EXPECT_EQ(arc.sweep > 0, bulge > 0);
        // The end points are computed from centre and radius, so their error grows with the
        // radius. For a radius of 1.25 million this allows 0.00125, for the half circle with
        // radius 2.5 it allows 2.5e-9.
        const double rounding = 1e-9 * std::max(1.0, arc.r);
        expect_near(arc.first(), a, rounding);
        expect_near(arc.last(), b, rounding);
    }
    // An infinite bulge has no usable centre or radius, so the segment must fall back to a
    // straight line.
    const double infinite = std::numeric_limits<double>::infinity();
    EXPECT_FALSE(path::bulge_segment({}, {1, 0}, infinite).arc);
}

TEST(Paths, ABulgeBoundsMoreThanItsEnds) {
    // A bulge of 1 is a half circle. Running counterclockwise from (0, 0) to (10, 0), it has its
    // centre at (5, 0) and passes through (5, -5), although both ends have y = 0.
    const BBox box = path::bounds(path::bulge_segment({0, 0}, {10, 0}, 1));
    expect_near(box.min, {0, -5});
    expect_near(box.max, {10, 0});
}

TEST(Paths, SamplesAreBoundedAndClosed) {
    struct Case {
        Geom geom;
        std::size_t chords;  // largest number of segments; at least half are needed
        bool closed;
    };
    // The splines share these points. The second one has the largest 64-bit number as its degree,
    // a descending list and a negative number, and must still give a sample within the same limits
    // as the ordinary one.
    const std::vector<P> zigzag = {{0, 0}, {1, 5}, {2, 0}, {3, 5}, {4, 0}};
    // Equal start and end angles count as a full ellipse, like missing angles. The limit follows
    // the length of the arc: a quarter gets 2048, a fourth of 8192, while the tiny arc of 0.001
    // still gets more than 32 segments.
    const Case cases[] = {{Ellipse{{far, far}, 20, 10, 0.3, {}, {}}, 8192, true},
                          {Ellipse{{far, far}, 20, 10, 0.3, 1, 1}, 8192, true},
                          {Ellipse{{}, 20, 10, 0, 0, pi / 2}, 2048, false},
                          {Ellipse{{}, 20, 10, 0, 0, 0.001}, 64, false},
                          {Spline{zigzag, 3, {}, {}}, 4096, false},
                          {Spline{zigzag, ~std::uint64_t{0}, {5, 4, 3}, {-1}}, 4096, false}};
    for (const Case& c : cases) {
        const Path course = path_of(c.geom);
        EXPECT_LE(course.segs.size(), c.chords);
        EXPECT_GT(course.segs.size(), c.chords / 2);
        EXPECT_EQ(course.closed, c.closed);
    }
    // Without points there is no path. A single vertex has none either, even if the polyline is
    // closed and has bulges.
    EXPECT_FALSE(path::from_geom_sampled(Spline{}));
    EXPECT_FALSE(path::from_geom_sampled(Pline{{{1, 1}}, {1, 2, 3}, true}));
}

TEST(Paths, AreSampledAsFinelyWhereSomethingIsSought) {
    for (const Ellipse& ellipse :
         {Ellipse{{far, far}, 20, 1, 0.3, {}, {}}, Ellipse{{}, 5, 20, 2, 1, 6}}) {
        const Path whole = path_of(ellipse);
        // Adding the whole number 97 to 0.5 keeps t in the middle of a chord, so the small box
        // lies around a point inside a segment.
        for (double t = 0.5; t < whole.end(); t += 97) {
            const P there = whole.at(t);
            const BBox place = BBox{there, there}.grown(0.01);
            // Collects the end points of the segments near the box. These reveal whether the curve
            // is divided at the same places there.
            const auto ends_there = [&](const Path& course) {
                std::vector<P> ends;
                for (const PathSeg& piece : course.segs) {
                    if (path::bounds(piece).meets(place)) ends.push_back(piece.b);
                }
                return ends;
            };
            // The boxes tell where precision is needed. Inside them the points must equal those of
            // the full sample exactly, since they are compared without a tolerance; elsewhere the
            // path may be coarse, which must save more than three quarters of the segments.
            const Path part = path::from_geom_sampled(ellipse, {{place}}).value();
            EXPECT_EQ(ends_there(part), ends_there(whole)) << t;
            EXPECT_LT(part.segs.size(), whole.segs.size() / 4);
        }
    }
}

TEST(Paths, MeetWhereTheyCross) {
    // A quarter circle from (1, 0) to (0, 1), so position t lies at the angle t * 90 degrees.
    const Geom bow = Arc{{}, 1, 0, pi / 2};
    struct Case {
        const char* name;
        Geom one, other;
        // Positions on the first object, in ascending order. The line from x = -2 to x = 2 meets
        // the unit circle at x = -1 and x = 1, which is 1/4 and 3/4 of its length.
        std::vector<double> params;
    };
    // A touch counts once, and a gap of 1e-10 still counts as a meeting, while one of 1e-6 does
    // not. Lines that overlap have no single crossing and give nothing. The quarter circle reaches
    // x = 0.5 at 60 of its 90 degrees, hence 2/3. Circles that touch at the start of the first one
    // give 0 and not also 1, which is the same point.
    const Case cases[] = {
        {"line and circle", Line{{-2, 0}, {2, 0}}, Circle{{}, 1}, {0.25, 0.75}},
        {"touching", Line{{-2, 1}, {2, 1}}, Circle{{}, 1}, {0.5}},
        {"passing by", Line{{-2, 1.000001}, {2, 1.000001}}, Circle{{}, 1}, {}},
        {"end to end", Line{{0, 0}, {1, 0}}, Line{{1, 0}, {1, 1}}, {1}},
        {"a hair short", Line{{0, 0}, {1 - 1e-10, 0}}, Line{{1, -1}, {1, 1}}, {1}},
        {"too short", Line{{0, 0}, {1 - 1e-6, 0}}, Line{{1, -1}, {1, 1}}, {}},
        {"in one line", Line{{0, 0}, {2, 0}}, Line{{1, 0}, {3, 0}}, {}},
        {"only the arc's half", bow, Line{{0.5, -2}, {0.5, 2}}, {2.0 / 3}},
        {"two circles touching", Circle{{}, 1}, Circle{{2, 0}, 1}, {0}},
        {"square", square({far, far}), Line{{far + 5, far - 5}, {far + 5, far + 50}}, {0.5, 2.5}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        expect_params(path::intersection_params(path_of(c.one), path_of(c.other)), c.params);
    }
}

TEST(Paths, SampledCurvesMeetInEveryCrossing) {
    const Path flat = path_of(Ellipse{{far, far}, 20, 10, 0, {}, {}});
    const Path tall = path_of(Ellipse{{far, far}, 10, 20, 0, {}, {}});
    const auto params = path::intersection_params(flat, tall);
    // Exactly four: a crossing at the joint of two chords must not be reported twice. The test
    // must stop here if the list is empty, because the first element is read below.
    ASSERT_EQ(params.size(), 4u);
    // By symmetry the crossings have equal distances in x and y from the centre. With x = y the
    // equation x²/400 + y²/100 = 1 gives x² = 80, so about 8.944. The wider tolerance below is for
    // the chords, which lie slightly beside the true curves.
    const double side = std::sqrt(1 / (1.0 / 400 + 1.0 / 100));
    expect_near(flat.at(params[0]), {far + side, far + side}, 1e-4);
}

TEST(Paths, PiecesRunFromOnePositionToAnother) {
    struct Case {
        const char* name;
        Geom geom;
        double t1, t2;
        std::size_t segments;
        double length;
    };
    Pline open = square();
    // Drops the side from (0, 10) back to (0, 0), which leaves three sides and a length of 30.
    open.closed = false;
    // On a closed path, a start behind the end means going on through the start point: from 3.5 to
    // 0.5 are two half sides, 5 + 5 = 10. On an open path the same order gives an empty piece, and
    // positions beyond the ends are limited to them.
    const Case cases[] = {{"whole segments", square(), 1, 3, 2, 20},
                          {"and a half", square(), 1, 2.5, 2, 15},
                          {"through the end", square(), 3.5, 0.5, 2, 10},
                          {"backwards on an open path", open, 2.5, 0.5, 0, 0},
                          {"nothing", square(), 1.5, 1.5, 0, 0},
                          {"beyond the ends", open, -5, 50, 3, 30},
                          {"circle through its start", Circle{{}, 1}, 0.75, 0.25, 1, pi}};
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const Path piece = path::sub_path(path_of(c.geom), c.t1, c.t2);
        EXPECT_EQ(piece.segs.size(), c.segments);
        EXPECT_NEAR(path::length(piece.segs), c.length, 1e-9);
        // Even a piece of a closed path is open.
        EXPECT_FALSE(piece.closed);
    }
}

TEST(Paths, NearestPositionStaysOnThePath) {
    const Geom bow = Arc{{}, 1, 0, pi / 2};
    struct Case {
        Geom geom;
        P point;
        double t;
    };
    // Where no perpendicular from the point hits the object, the nearer end counts. From (-5, 1)
    // the arc's end (0, 1) is 5 away and its start (1, 0) about 6.08, so the result is 1.
    const Case cases[] = {{Line{{0, 0}, {10, 0}}, {5, 5}, 0.5},
                          {Line{{0, 0}, {10, 0}}, {-3, 1}, 0},
                          {bow, {3, 3}, 0.5},
                          {bow, {1, -5}, 0},
                          {bow, {-5, 1}, 1},
                          {square(), {11, 5}, 1.5}};
    for (const Case& c : cases) {
        EXPECT_NEAR(path::nearest_param(path_of(c.geom).segs, c.point), c.t, 1e-12);
    }
}

TEST(Offsets, LieBesideTheObjectOnTheSideOfThePoint) {
    const Pline dart{{{far, far}, {far + 10, far}, {far, far + 1}}, {}, true};
    // Two rooms of 40 by 40, joined by a corridor that is 20 long and 10 high. A distance of 5
    // shrinks the corridor to a line, and anything more splits the inner copy in two, which gives
    // no result. Outside, the notches between the rooms are 20 wide and vanish from a distance of
    // 10 on.
    const Pline neck{{{0, 0},
                      {40, 0},
                      {40, 15},
                      {60, 15},
                      {60, 0},
                      {100, 0},
                      {100, 40},
                      {60, 40},
                      {60, 25},
                      {40, 25},
                      {40, 40},
                      {0, 40}},
                     {},
                     true};
    // A square with a hole from (10, 15) to (20, 25), written as one outline: the cut along y = 20
    // is run through in both directions.
    const Pline cut_open_to_a_hole{{{0, 0},
                                    {40, 0},
                                    {40, 40},
                                    {0, 40},
                                    {0, 20},
                                    {10, 20},
                                    {10, 25},
                                    {20, 25},
                                    {20, 15},
                                    {10, 15},
                                    {10, 20},
                                    {0, 20}},
                                   {},
                                   true};
    // A bulge is the tangent of a quarter of the arc's angle, so this one makes a quarter circle,
    // and tan(3 * pi / 8) below makes three quarters of a circle.
    const double quarter = std::tan(pi / 8);
    // The copy has a corner on the diagonal, 3 units away from both ends of the hollow. This is the
    // x coordinate of this corner, and also its y coordinate.
    const double past_hollow = (6.2 + std::sqrt(33.56)) / 4;
    struct Case {
        const char* name;
        Geom geom;
        double distance;
        // Only selects the side; its distance from the object doesn't matter.
        P side;
        // Bounds of the expected copy; empty if there must be no copy.
        std::optional<BBox> box;
    };
    // Parts of a copy that come closer to the original than the distance are cut off. In the case
    // with the short first side, the copy at y = 2 starts where it is 2 away from (0, 1), so at x
    // = sqrt(4 - 1). The hollow corner is a round pocket whose mouth, about 4.38 wide, doesn't
    // admit a circle of radius 3. Its corner (x, x) solves (x - 3.1)² + x² = 9.
    const Case cases[] = {
        {"line", Line{{0, 0}, {10, 0}}, 1, {3, -4}, BBox{{0, -1}, {10, -1}}},
        {"circle outwards", Circle{{}, 5}, 2, {9, 0}, BBox{{-7, -7}, {7, 7}}},
        {"circle inwards", Circle{{}, 5}, 2, {1, 0}, BBox{{-3, -3}, {3, 3}}},
        {"circle into its centre", Circle{{}, 5}, 5, {1, 0}, {}},
        {"square inwards",
         square({far, far}),
         1,
         {far + 5, far + 5},
         BBox{{far + 1, far + 1}, {far + 9, far + 9}}},
        {"square outwards", square(), 1, {-5, 5}, BBox{{-1, -1}, {11, 11}}},
        {"square into nothing", square(), 6, {5, 5}, {}},
        {"there and back", Pline{{{0, 0}, {10, 0}, {5, 0}}, {}, false}, 1, {3, 3}, {}},
        {"straight on",
         Pline{{{0, 0}, {4, 0}, {9, 0}}, {}, false},
         1,
         {3, 3},
         BBox{{0, 1}, {9, 1}}},
        {"doubled vertices",
         Pline{{{0, 0}, {0, 0}, {4, 0}, {4, 0}, {4, 9}}, {}, false},
         1,
         {3, 3},
         BBox{{0, 1}, {3, 9}}},
        {"nearly doubled vertices",
         Pline{{{far, far},
                {far + 10, far},
                {far + 10, far + 1e-10},
                {far + 10, far + 10},
                {far, far + 10},
                {far, far}},
               {},
               true},
         1,
         {far + 5, far + 5},
         BBox{{far + 1, far + 1}, {far + 9, far + 9}}},
        {"neck that is just wide enough", neck, 5, {20, 20}, BBox{{5, 5}, {95, 35}}},
        {"neck too narrow", neck, 5.1, {20, 20}, {}},
        {"notches too narrow", neck, 10.1, {50, -9}, BBox{{-10.1, -10.1}, {110.1, 50.1}}},
        {"corners as round as the cutter",
         Pline{{{3, 0}, {37, 0}, {40, 3}, {40, 27}, {37, 30}, {3, 30}, {0, 27}, {0, 3}},
               {0, quarter, 0, quarter, 0, quarter, 0, quarter},
               true},
         3,
         {20, 10},
         BBox{{3, 3}, {37, 27}}},
        {"hollow corner without a way in",
         Pline{{{3.1, 0}, {40, 0}, {40, 30}, {0, 30}, {0, 3.1}},
               {0, 0, 0, 0, std::tan(3 * pi / 8)},
               true},
         3,
         {20, 10},
         BBox{{past_hollow, past_hollow}, {37, 27}}},
        {"corner drawn twice",
         Pline{{{0, 0}, {40, 0}, {40 - 1e-6, -1e-6}, {40, 30}, {0, 30}}, {}, true},
         3,
         {20, 10},
         BBox{{3, 3}, {37, 27}}},
        {"short first side",
         Pline{{{0, 1}, {0, 0}, {20, 0}}, {}, false},
         2,
         {10, 1},
         BBox{{std::sqrt(3), 2}, {20, 2}}},
        {"outline that touches itself", cut_open_to_a_hole, 1, {30, 30}, BBox{{1, 1}, {39, 39}}},
        {"slot",
         Pline{{{0, 0}, {10, 0}, {10, 4}, {0, 4}}, {0, 1, 0, 1}, true},
         1,
         {5, 2},
         BBox{{-1, 1}, {11, 3}}},
        {"ellipse",
         Ellipse{{far, far}, 20, 10, 0, {}, {}},
         3,
         {far + 90, far},
         BBox{{far - 23, far - 13}, {far + 23, far + 13}}},
        {"straight spline",
         Spline{{{far, far}, {far + 1, far}, {far + 2, far}}, 2, {}, {}},
         7,
         {far, far + 3},
         BBox{{far, far + 7}, {far + 2, far + 7}}},
        {"text", Text{.s = "no"}, 1, {}, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Entity entity;
        entity.geom = c.geom;
        entity.id = 12;
        entity.hidden = Entity::Hidden;
        const auto copy = geom::offset_entity(entity, c.distance, c.side);
        // Both must agree before the box is read; the next line then skips the cases without a
        // copy.
        ASSERT_EQ(copy.has_value(), c.box.has_value());
        if (!copy) continue;
        const BBox box = box_of(*copy);
        expect_near(box.min, c.box->min, 1e-6);
        expect_near(box.max, c.box->max, 1e-6);
        // The copy is a new object, so it must not inherit the id 12, but it keeps other
        // properties such as being hidden.
        EXPECT_EQ(copy->id, 0u);
        EXPECT_EQ(copy->hidden, Entity::Hidden);
    }
    // The user clicks above the sharp tip of the dart, which is outside of the dart. So the copy
    // must also lie outside.
    Entity entity;
    // The tip is nearest to the click and belongs to two sides. Judged by the bottom side alone,
    // the click would be on the inner side, because it lies above that line; only the sloping side
    // shows that it is outside.
    entity.geom = dart;
    const auto copy = geom::offset_entity(entity, 0.1, {far + 11, far + 0.5});
    ASSERT_TRUE(copy);
    // An outer copy reaches to the left of the dart's left side at x = far, while an inner one
    // would stay to the right of it.
    EXPECT_LT(box_of(*copy).min.x, far);
}
