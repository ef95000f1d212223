/*
 * Checks the search for the areas that lines enclose. Segments go through connect, which joins
 * them within a tolerance, and then through faces_of; loop_at_point picks the face around a point,
 * and its area is compared with the expected one. The second test looks at the outlines that
 * faces_of returns along with the faces.
 */
#include "display/search/faces.h"

#include <gtest/gtest.h>

#include "model/geometry/geom.h"

namespace quv::hatch {
namespace {

using Lines = std::vector<Segment>;

Lines chain(std::vector<P> points) {
    Lines lines;
    for (std::size_t i = 1; i < points.size(); ++i) lines.push_back({points[i - 1], points[i]});
    return lines;
}
// The last point, after a full turn, equals the first one only up to rounding, so the tolerance of
// connect has to close the ring.
Lines ring(P center, double r, int corners) {
    std::vector<P> points;
    for (int i = 0; i <= corners; ++i)
        points.push_back(center + at_angle(2 * pi * i / corners) * r);
    return chain(std::move(points));
}
Lines square(double low, double high) {
    return chain({{low, low}, {high, low}, {high, high}, {low, high}, {low, low}});
}
// The first list is taken by value, so a shared one such as room stays unchanged.
Lines operator+(Lines a, const Lines& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}
/// Lines side by side, like an exploded hatch.
Lines pattern(double pitch) {
    Lines lines;
    for (double x = 0; x < 100; x += pitch) lines.push_back({{x, 0}, {x, 100}});
    return lines;
}
// Lines meet within a tolerance of 1. Where the tolerance decides, the area may be
// off by as much along its boundary.
TEST(Faces, AreWhatLinesBound) {
    const Lines room = square(0, 100);
    // Ends 0.8 apart still meet, but 1.5 is too wide. An island that touches nothing is not
    // subtracted, so the face around it has 1e4; a line that ties it to the room makes it part of
    // the boundary, which leaves 1e4 - 400. Between three touching rings lies the triangle of
    // their centers, 2500 * sqrt(3), less three sixths of a circle, 2500 * pi / 2.
    const struct {
        const char* name;
        Lines lines;
        P point;
        double area;  // 0: none
        double error = 1e-6;
    } cases[] = {
        {"closed", room, {50, 50}, 1e4},
        {"outside", room, {150, 50}, 0},
        {"gaps",
         {{{0.5, 0}, {99.5, 0}},
          {{100, 0.5}, {100, 100}},
          {{99.2, 100}, {0, 100}},
          {{0, 99.5}, {0, 0}}},
         {50, 50},
         1e4,
         100},
        {"wide gap",
         {{{0, 0}, {98.5, 0}}, {{100, 0}, {100, 100}}, {{100, 100}, {0, 100}}, {{0, 100}, {0, 0}}},
         {50, 50},
         0},
        {"overshoots",
         {{{-5, 0}, {107, 0}},
          {{100, -0.5}, {100, 120}},
          {{103, 100}, {-9, 100}},
          {{0, 100.5}, {0, -7}}},
         {50, 50},
         1e4,
         100},
        {"dead ends",
         room + chain({{0, 50}, {40, 50}, {40, 70}}) + Lines{{{60, 60}, {70, 70}}},
         {50, 50},
         1e4},
        {"cut in two", room + Lines{{{0, 0}, {100, 100}}}, {20, 60}, 5e3},
        {"side touched in the middle",
         room + chain({{100, 30}, {150, 30}, {150, 60}, {100, 60}}),
         {50, 50},
         1e4},
        {"around an island", room + square(40, 60), {20, 20}, 1e4},
        {"in an island", room + square(40, 60), {50, 50}, 400},
        {"beside an island that hangs on a line",
         room + square(40, 60) + Lines{{{0, 50}, {40, 50}}},
         {20, 20},
         1e4 - 400},
        {"drawn twice, the other way around",
         room + chain({{0, 0}, {0, 100}, {100, 100}, {100, 0}, {0, 0}}),
         {50, 50},
         1e4},
        {"short lines", ring({50, 50}, 50, 5000), {50, 50}, pi * 2500, 5},
        {"between rings that touch",
         ring({0, 0}, 50, 100) + ring({100, 0}, 50, 100) + ring({50, 50 * std::sqrt(3.0)}, 50, 99),
         {50, 30},
         2500 * (std::sqrt(3.0) - pi / 2),
         15},
        {"where rings overlap",
         ring({0, 0}, 50, 360) + ring({60, 0}, 50, 360),
         {30, 0},
         5000 * std::acos(0.6) - 2400,
         2},
        {"pattern lines that are one from afar", room + pattern(0.02), {50.2, 50}, 100, 50},
        {"nothing", {}, {0, 0}, 0},
        {"points", {{{0, 0}, {0, 0}}, {{0.5, 0}, {0, 0}}}, {0, 0}, 0},
    };
    for (const auto& c : cases) {
        // Far from the origin, products of coordinates reach about 2.75e13, where doubles are some
        // 0.004 apart. An area summed from such products would miss the error of 1e-6.
        for (const P away : {P{0, 0}, P{5e6, -5.5e6}}) {
            SCOPED_TRACE(std::string(c.name) + (away.x == 0 ? "" : ", far away"));
            Lines lines = c.lines;
            for (Segment& line : lines) line = {line.a + away, line.b + away};
            const std::vector<Loop> faces = faces_of(*connect(lines, 1));
            const auto found = loop_at_point(faces, c.point + away);
            const double area = found ? geom::polygon_area_signed(faces[*found]) : 0;
            // The direction of the loop does not matter here, so the sign is dropped.
            EXPECT_NEAR(std::abs(area), c.area, c.error);
        }
    }
}

TEST(Faces, HaveOneOutlineAroundAllThatHangsTogether) {
    const Lines lines = square(0, 10) + square(5, 15) + square(100, 110) + square(102, 105);
    double total = 0;
    int outlines = 0;
    for (const Loop& face : faces_of(*connect(lines, 1e-3))) {
        const double area = geom::polygon_area_signed(face);
        // Enclosed faces have a positive area; the outlines around connected lines run the other
        // way and have a negative one.
        if (area > 0) continue;
        total += area;
        ++outlines;
    }
    EXPECT_EQ(outlines, 3);
    // The overlapping squares share one outline of 100 + 100 - 25 = 175. The square of side 3 lies
    // inside another but touches nothing, so it keeps an outline of its own.
    EXPECT_NEAR(total, -175 - 100 - 9, 1e-6);
}

}  // namespace
}  // namespace quv::hatch
