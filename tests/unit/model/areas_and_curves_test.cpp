/*
 * Checks the geometry functions for areas, curves and clipping against results that are known
 * exactly or computed here in another way. Many shapes lie far from the origin, where rounding
 * errors are large enough to expose formulas that work with absolute coordinates. The curve tests
 * look at the points that a spline is broken into: they must stay close to the curve, but there
 * must not be too many of them. Other tests cover degenerate input, such as single points, lines
 * without a direction and numbers that aren't finite.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <numeric>
#include <random>

#include "model/geometry/clip.h"
#include "model/geometry/geom.h"
#include "model/geometry/spline.h"

using namespace quv;

namespace {

// Near this value, neighbouring doubles are about 6e-11 apart, but products of two such
// coordinates are about 3e-5 apart. An area summed from such products can miss the tolerance of
// 1e-6 used below.
constexpr double far = 500000;

void expect_near(P a, P b, double tolerance = 1e-9) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
}

}  // namespace

TEST(Areas, OfEveryKindThatHasOne) {
    const Points corners{{far, far}, {far + 10, far}, {far + 10, far + 10}, {far, far + 10}};
    struct Case {
        const char* name;
        Geom geom;
        double area, perimeter;
    };
    // A bulge of 1 turns the first side, of length 10, into a half circle of radius 5. This adds
    // 25 * pi / 2 = 12.5 * pi to the area, and 5 * pi replaces 10 in the perimeter. An open
    // outline is measured as if closed, but its missing side doesn't count for the perimeter. Nor
    // does the chord of the half disc. Equal angles of an arc mean a whole turn, and both circles
    // of a donut count for its perimeter.
    const Case cases[] = {
        {"square", Pline{corners, {}, true}, 100, 40},
        {"open square", Pline{corners, {}, false}, 100, 30},
        {"bulging out", Pline{corners, {1}, true}, 100 + pi * 12.5, 30 + pi * 5},
        {"bulging in", Pline{corners, {-1}, true}, 100 - pi * 12.5, 30 + pi * 5},
        {"too many bulges", Pline{corners, {0, 0, 0, 1, 1, 1, 1}, false}, 100, 30},
        {"half disc", Arc{{}, 2, 0, pi}, 2 * pi, 2 * pi},
        {"whole turn", Arc{{}, 2, 1, 1}, 4 * pi, 4 * pi},
        {"ellipse", Ellipse{{far, far}, 2, 1, 0.3, {}, {}}, 2 * pi, 9.688448220547675},
        {"donut", Donut{{}, 1, 3}, 8 * pi, 8 * pi},
        {"wipeout", Wipeout{corners}, 100, 40},
        {"wipeout of one point", Wipeout{{{1, 1}}}, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        const auto measures = geom::area_perimeter(c.geom);
        ASSERT_TRUE(measures);
        EXPECT_NEAR(measures->first, c.area, 1e-6);
        EXPECT_NEAR(measures->second, c.perimeter, 1e-6);
    }
    // A polyline of one point has no area at all, unlike the wipeout of one point above, whose
    // area is 0.
    for (const Geom& none : {Geom(Line{}), Geom(Text{}), Geom(Pline{{{1, 1}}, {}, true})}) {
        EXPECT_FALSE(geom::area_perimeter(none));
    }
}

/// Compares the area of closed splines with that of their curves. The splines are uniform and
/// cubic, so they don't begin and end at control points.
TEST(Areas, OfClosedSplinesAreThoseWithinTheCurve) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> coordinate(0, 1000);
    for (int turn = 0; turn < 50; ++turn) {
        SCOPED_TRACE(turn);
        std::vector<P> control;
        for (int i = 0; i < 4 + turn % 5; ++i)
            control.push_back({far + coordinate(random), far + coordinate(random)});
        const std::size_t count = control.size();
        std::vector<P> polygon;
        for (std::size_t i = 0; i < count; ++i) {
            // The step is a power of two, so t reaches 1 without rounding errors. That point is
            // left out here because the next arc begins with it.
            for (double t = 0; t < 1; t += 1.0 / 1024) {
                // The weights of a uniform cubic B-spline, times six. Their sum is 6 for every t;
                // at t = 0 they are 1, 4, 1 and 0, so the curve passes near a control point but
                // not through it.
                const double shares[]{(1 - t) * (1 - t) * (1 - t), 3 * t * t * t - 6 * t * t + 4,
                                      -3 * t * t * t + 3 * t * t + 3 * t + 1, t * t * t};
                P p;
                // Offsets from the first control point keep the numbers small, so the reference
                // area doesn't suffer from the distance to the origin.
                for (std::size_t k = 0; k < 4; ++k)
                    p = p + (control[(i + k) % count] - control[0]) * (shares[k] / 6);
                polygon.push_back(p);
            }
        }
        double area = 0, length = 0;
        for (std::size_t i = 0; i < polygon.size(); ++i) {
            const P a = polygon[i], b = polygon[(i + 1) % polygon.size()];
            area += cross(a, b) / 2;
            length += distance(a, b);
        }
        // Repeating the first three control points closes a cubic spline. With count + 3 control
        // points and degree 3, it needs count + 3 + 3 + 1 = count + 7 knots.
        std::vector<double> knots(count + 7);
        std::iota(knots.begin(), knots.end(), 0);
        for (std::size_t i = 0; i < 3; ++i) control.push_back(control[i]);
        const auto measures = geom::area_perimeter(Spline{control, 3, knots, {}});
        ASSERT_TRUE(measures);
        // The sum above is signed and depends on the direction in which the random points run.
        EXPECT_NEAR(measures->first, std::abs(area), 0.5);
        EXPECT_NEAR(measures->second, length, 0.01);

        // Now the first and last control points are equal, but with uniform knots the curve
        // doesn't reach them, so its own ends lie apart. Equal control points alone must not count
        // as closed. One knot goes too, to keep the number of knots right.
        control.pop_back();
        control.back() = control.front();
        knots.pop_back();
        EXPECT_FALSE(geom::area_perimeter(Spline{control, 3, knots, {}})) << "open";
    }
}

TEST(Curves, CirclesThroughThreePoints) {
    const auto arc = geom::arc_through_points({1, 0}, {0, 1}, {-1, 0});
    const auto back = geom::arc_through_points({-1, 0}, {0, 1}, {1, 0});
    ASSERT_TRUE(arc && back);
    // Arcs run counterclockwise from a1 to a2, so both orders of the points must give the same
    // upper half.
    for (const Arc& half : {*arc, *back}) {
        expect_near(half.c, {0, 0});
        EXPECT_NEAR(half.a1, 0, 1e-12);
        EXPECT_NEAR(half.a2, pi, 1e-12);
    }

    // These points lie on a line, except for the rounding errors of their large coordinates.
    const P start{far, far}, way{0.1, 0.3};
    for (int i = 2; i < 50; ++i) {
        EXPECT_FALSE(geom::circle_through_points(start, start + way, start + way * i)) << i;
    }
    // An arc with a slight curvature must not be taken for a line with rounding errors.
    const auto slight = geom::arc_through_points(start, start + P{5, -1e-4}, start + P{10, 0});
    ASSERT_TRUE(slight);
    // The middle point is 1e-4 off a chord of length 10. The radius is therefore about 100 / (8 *
    // 1e-4) = 125000, and the sweep 10 / 125000 = 8e-5.
    EXPECT_NEAR(sweep_between(slight->a1, slight->a2), 8e-5, 1e-8);
}

TEST(Curves, SplinesGoFromTheirFirstToTheirLastPoint) {
    const Points control{{far, far}, {far + 1, far + 2}, {far + 3, far}};
    for (const std::uint64_t degree : {0u, 1u, 2u, 3u, 900u}) {
        const auto points = geom::spline_points({control, degree, {}, {}}, 1e-6);
        expect_near(points.front(), control.front());
        expect_near(points.back(), control.back());
        // Below degree 2, the curve is the control polygon and passes through its corner. Three
        // points allow at most degree 2, so 3 and 900 give the same curve as 2. Its middle is a
        // quarter of each end plus half of the corner: x = 0.5 + 0.75 = 1.25 and y = 1.
        const P middle = degree < 2 ? P{far + 1, far + 2} : P{far + 1.25, far + 1};
        expect_near(*std::ranges::min_element(points, {}, [&](P p) { return distance(p, middle); }),
                    middle);
        // The whole curve is smaller than this tolerance, so only its two ends remain.
        EXPECT_EQ(geom::spline_points({control, degree, {}, {}}, 10).size(), 2u);
    }
    // The weights of this spline make it exactly a quarter of a circle.
    const Spline quarter{{{1, 0}, {1, 1}, {0, 1}}, 2, {0, 0, 0, 1, 1, 1}, {1, std::sqrt(0.5), 1}};
    for (const P p : geom::spline_points(quarter, 1e-3)) EXPECT_NEAR(length(p), 1, 1e-12);
}

/// In files from other programs, a long arc of a spline may have only a small part of the knot
/// range. No arc may be lost.
TEST(Curves, SplinesKeepEveryArcWhateverItsKnots) {
    const double half = std::sqrt(0.5);
    // The first quarter takes up the knot range from 0 to this knot. With 1e-9, equal steps over
    // the whole range would jump across it.
    for (const double knot : {0.5, 1e-3, 1e-9}) {
        // The upper half of a circle, which consists of two quarters.
        const Spline arcs{{{1, 0}, {1, 1}, {0, 1}, {-1, 1}, {-1, 0}},
                          2,
                          {0, 0, 0, knot, knot, 1, 1, 1},
                          {1, half, 1, half, 1}};
        for (const double tolerance : {1e-2, 1e-4, 1e-6}) {
            const auto points = geom::spline_points(arcs, tolerance);
            // On a unit circle, a chord that strays from the arc by the tolerance spans an angle
            // of 2 * acos(1 - tolerance). This is how many of them a half circle needs, about 11
            // for 1e-2. The next check allows roughly four times as many.
            const double chords = pi / std::acos(1 - tolerance) / 2;
            EXPECT_LT(static_cast<double>(points.size()), 4 * chords + 3);
            for (std::size_t i = 1; i < points.size(); ++i) {
                // The middle of a chord is closer to the center the longer the chord is. If a
                // quarter were lost, its single chord would have its middle at only 0.71.
                EXPECT_GT(length(midpoint(points[i - 1], points[i])), 1 - 1.5 * tolerance) << knot;
            }
        }
        // No chord can meet a tolerance of 0, so here the third argument has to end the division.
        // The count may go slightly above it.
        EXPECT_LT(geom::spline_points(arcs, 0, 100).size(), 110u);
    }
}

/// The control points of this spline lie on two sides of a square, so most of the curve is
/// straight. There, each chord must continue in the same direction.
TEST(Curves, SplinesNeverTurnBackWhereTheyAreStraight) {
    std::vector<P> sides;
    for (int i = 0; i <= 5; ++i) sides.push_back({i * 10.0, 0});
    for (int i = 1; i <= 5; ++i) sides.push_back({50, i * 10.0});
    const auto points = geom::fine_spline_points({sides, 3, {}, {}});
    for (std::size_t i = 1; i < points.size(); ++i) {
        const P step = points[i] - points[i - 1];
        // The sides lead to the right and then up, so neither coordinate may decrease by more than
        // rounding errors.
        EXPECT_GE(std::min(step.x, step.y), -1e-9) << i;
        EXPECT_FALSE(distance(points[i], {50, 0}) < 1) << i;  // the curve cuts this corner off
    }
}

/// If a command cuts a long spline at one place, the spline needs many points only near this place.
TEST(Curves, SplinesAreFineWhereTheyAreLookedAt) {
    std::vector<P> wave;
    for (int i = 0; i < 400; ++i) wave.push_back({far + i, 5 * std::sin(i * 0.7)});
    const Spline spline{wave, 3, {}, {}};
    const auto all = geom::fine_spline_points(spline);
    const BBox place = BBox::around({far + 200, -9}, {far + 200.5, 9});
    const auto some = geom::fine_spline_points(spline, {&place, 1});
    // The place covers half a unit of a wave about 400 units long, so even a twentieth of the
    // points is generous.
    EXPECT_LT(20 * some.size(), all.size());
    const auto is_there = [&](P p) { return place.contains(p); };
    EXPECT_GT(std::ranges::count_if(some, is_there), 20);
    // Leaving out points elsewhere must not make the curve coarser within the place.
    EXPECT_GE(std::ranges::count_if(some, is_there), std::ranges::count_if(all, is_there));
}

TEST(Curves, PolylinesFallIntoLinesAndArcs) {
    const Points corners{{0, 0}, {10, 0}, {10, 10}, {0, 10}};
    EXPECT_EQ(geom::polyline_pieces({corners, {}, false}).size(), 3u);
    const auto pieces = geom::polyline_pieces({corners, {-1}, true});
    ASSERT_EQ(pieces.size(), 4u);
    // The side from (0, 0) to (10, 0) bulges clockwise over the top. Since arcs are stored
    // counterclockwise, the piece begins at the end of the side, at angle 0.
    const Arc& arc = std::get<Arc>(pieces[0]);
    expect_near(arc.c, {5, 0});
    EXPECT_NEAR(arc.a1, 0, 1e-12);
    EXPECT_NEAR(arc.a2, pi, 1e-12);
    EXPECT_TRUE(geom::polyline_pieces({}).empty());
    // The closing side of a single point leads back to the point itself and still counts as a
    // piece.
    EXPECT_EQ(geom::polyline_pieces({{{1, 1}}, {}, true}).size(), 1u);
}

TEST(Curves, ReversedPolylinesKeepTheirArcs) {
    const double bulges[] = {1, 2, 3, 4};
    // A bulge belongs to the side that starts at its corner. Backwards, the sides are 3-2, 2-1,
    // 1-0 and the closing 0-3, so the first three bulges swap places and the last one stays. The
    // signs change because each arc is now passed in the other direction.
    EXPECT_EQ(geom::reversed_bulges(4, bulges, 0, 4), (std::vector<double>{-3, -2, -1, -4}));
}

TEST(ConstructionLines, AreCutToWhatARectangleMayShow) {
    const BBox box{{far, far}, {far + 10, far + 10}};
    struct Case {
        const char* name;
        Line line;
        bool ray;
        std::optional<P> start;
    };
    // A line without ends is cut outside the rectangle, here 16 units left of its edge, while a
    // ray that begins inside keeps its own start. No start means that nothing of the line can be
    // seen.
    const Case cases[] = {
        {"across", {{0, far + 5}, {1, far + 5}}, false, P{far + 5 - 21, far + 5}},
        {"passing by", {{0, far - 5}, {1, far - 5}}, false, {}},
        {"ray from inside", {{far + 2, far + 5}, {far + 3, far + 5}}, true, P{far + 2, far + 5}},
        {"ray that leads away", {{far - 9, far + 5}, {far - 10, far + 5}}, true, {}},
        {"no direction", {{far + 2, far + 5}, {far + 2, far + 5}}, false, {}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Entity entity;
        entity.geom = c.line;
        entity.props.set_flag("constructionRay", c.ray);
        const auto shown = geom::clip_construction_line(entity, box);
        ASSERT_EQ(shown.has_value(), c.start.has_value());
        if (shown) expect_near(shown->first, *c.start, 1e-6);
    }
}

TEST(GeometryParts, ReachEveryNumber) {
    const double bad = std::numeric_limits<double>::quiet_NaN();
    const Geom sound[] = {Pline{{{1, 1}, {2, 2}}, {0.5}, false}, Shared(Dim{}), Other{},
                          Ellipse{{}, 1, 1, 0, {}, {}}, Geom(Shared<Hatch>())};
    for (const Geom& geom : sound) EXPECT_TRUE(geom::all_finite(geom));
    // The bad number hides in a different place each time: a bulge, an optional point, a point
    // within a loop and a radius.
    const Geom broken[] = {Pline{{{1, 1}, {2, 2}}, {bad}, false}, Shared(Dim{.jog = P{bad, 0}}),
                           Shared(Hatch{.loops = {{{0, 0}, {0, bad}}}}), Circle{{}, bad}};
    for (const Geom& geom : broken) EXPECT_FALSE(geom::all_finite(geom));

    Geom solid = Solid{{{1, 2}, {3, 4}}};
    // The function gets references to the points, so the change must reach the shape itself.
    geom::visit_points(solid, [](P& p) { p = p * 2; });
    EXPECT_EQ(std::get<Solid>(solid).pts, (Points{{2, 4}, {6, 8}}));
}

TEST(ClippedLine, StaysInTheBoxHoweverLongItIs) {
    const BBox box{{0, 0}, {10, 10}};
    for (int i = 0; i < 6000; ++i) {
        SCOPED_TRACE(i);
        // The square of 1e300 is too large for a double, so a formula that squares the length
        // would fail.
        const P way = P{std::cos(i), std::sin(i)} * 1e300;
        const auto part = geom::clip_line(P{5, 5} - way, P{5, 5} + way * 0.3, box);
        // Beside 1e300, the 5 is lost to rounding, so the line may really miss the box. A result
        // isn't required, but if there is one, its ends must lie in the box without any tolerance.
        if (!part) continue;
        EXPECT_TRUE(box.contains(part->first));
        EXPECT_TRUE(box.contains(part->second));
    }
}
