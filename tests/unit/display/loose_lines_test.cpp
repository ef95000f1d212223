/*
 * Tests the search for the closed area around a point among loose lines, and the union of
 * overlapping loops. The lines go into a `Plan`, whose `search` returns loops with the outline in
 * front, and the area of this outline is compared with a known number. For random lines the number
 * comes from `area_among`, which solves the same task in a slow way that shares no search code
 * with `Plan`. Many cases run a second time millions of units away, where rounding is coarser.
 */
#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>
#include <utility>

#include "display/search/united.h"
#include "model/geometry/geom.h"
#include "plan.h"

namespace quv::hatch {
namespace {

using Lines = std::vector<Line>;

// Makes one line less than there are points. The chain stays open unless the last point repeats
// the first.
Lines chain(std::vector<P> points) {
    Lines lines;
    for (std::size_t i = 1; i < points.size(); ++i) lines.push_back({points[i - 1], points[i]});
    return lines;
}
// Goes on to `i == corners` to close the ring. The angle 2 * pi gives almost the first point
// again, so the ends may differ by a rounding error.
Lines ring(P center, double r, int corners) {
    std::vector<P> points;
    for (int i = 0; i <= corners; ++i)
        points.push_back(center + at_angle(2 * pi * i / corners) * r);
    return chain(std::move(points));
}
Lines square(double low, double high) {
    return chain({{low, low}, {high, low}, {high, high}, {low, high}, {low, low}});
}
Lines operator+(Lines a, const Lines& b) {
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

// Lines that end within 1 unit of each other count as connected. The area may then be wrong by up
// to 1 unit along its boundary. `error` is the error that a case allows.
TEST(LooseLines, BoundAreas) {
    const Lines room = square(0, 100);
    const struct {
        const char* name;
        Lines lines;
        P point;
        double area;  // 0 means that there is no closed area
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
        {"nothing", {}, {0, 0}, 0},
        {"points", {{{0, 0}, {0, 0}}, {{0.5, 0}, {0, 0}}}, {0, 0}, 0},
    };
    // Ends are joined within 0.75 pixels, so this pixel makes the limit exactly 1 unit. The widest
    // accepted gap above is 0.8, and the refused one is 1.5.
    constexpr double pixel = 1 / 0.75;
    for (const auto& c : cases) {
        for (const P away : {P{0, 0}, P{5e6, -5.5e6}}) {
            SCOPED_TRACE(std::string(c.name) + (away.x == 0 ? "" : ", far away"));
            Plan plan;
            for (const Line& line : c.lines) plan.add(Line{line.a + away, line.b + away});
            const auto found = plan.search(c.point + away, pixel);
            // The area keeps its sign, so an outline that runs clockwise fails the test. If
            // nothing is found, the area counts as 0.
            const double area = found ? geom::polygon_area_signed(found->loops.front()) : 0;
            EXPECT_NEAR(area, c.area, c.error);
        }
    }
}

/// Returns the size of the area around a point, by a simple and slow method. It cuts all lines
/// where they meet, and follows the boundary of each area between the pieces.
double area_among(const Lines& lines, P point) {
    using Place = std::pair<std::int64_t, std::int64_t>;
    constexpr double finest = 1e-7;
    // Rounds a point to whole steps of 1e-7. Points that differ only by rounding errors then
    // become the same key and can be compared exactly.
    const auto place_of = [&](P p) {
        return Place{std::llround(p.x / finest), std::llround(p.y / finest)};
    };
    const auto at = [&](Place place) {
        return P(static_cast<double>(place.first), static_cast<double>(place.second)) * finest;
    };
    // Holds the neighbours of each meeting point. A piece is entered at both of its ends, so it
    // can be walked in both directions, once for the area on either side.
    std::map<Place, std::set<Place>> ways;
    for (const Line& line : lines) {
        // Sorts the cuts of a line by their position, from 0 at `a` to 1 at `b`. A line from (0,
        // 0) to (8, 0) that is touched at (4, 0) gets a stop at 32 / 64 = 0.5.
        std::map<double, Place> stops{{0, place_of(line.a)}, {1, place_of(line.b)}};
        const P way = line.b - line.a;
        for (const Line& other : lines) {
            // The ends of the other line are candidates as well, because two lines that lie on
            // each other have no single crossing.
            std::vector<P> met{other.a, other.b};
            if (const auto crossing = geom::crossing(line, other)) met.push_back(*crossing);
            for (const P p : met) {
                const bool on_both = geom::distance_to_segment(p, line.a, line.b) < finest &&
                                     geom::distance_to_segment(p, other.a, other.b) < finest;
                // A line without length has no direction, and its position would be a division by
                // zero.
                if (on_both && way != P{})
                    stops[dot(p - line.a, way) / dot(way, way)] = place_of(p);
            }
        }
        for (auto next = std::next(stops.begin()); next != stops.end(); ++next) {
            const Place from = std::prev(next)->second, to = next->second;
            if (from != to) ways[from].insert(to), ways[to].insert(from);
        }
    }
    double least = 0;
    // A piece is walked once in each direction. The walk therefore ends when it comes back to its
    // first piece, and a start that was walked before yields an empty face.
    std::set<std::pair<Place, Place>> walked;
    for (const auto& [start, ends] : ways) {
        for (const Place& end : ends) {
            Loop face;
            for (Place from = start, to = end; walked.insert({from, to}).second;) {
                face.push_back(at(from));
                // At each meeting point, goes on along the next line to the right. Turns back only
                // at a dead end.
                const double back = direction(at(from) - at(to));
                const Place next = *std::ranges::min_element(ways[to], {}, [&](const Place& place) {
                    // Measures the angle clockwise from the way back. For a walk in direction 0
                    // the way back is pi: a line in direction pi / 2 gives a turn of pi / 2, one
                    // in direction 3 * pi / 2 gives 3 * pi / 2, and the first wins. Enclosed areas
                    // are thus walked counterclockwise and have a positive size.
                    const double turn = full_turn_remainder(back - direction(at(place) - at(to)));
                    return place == from ? 2 * pi : turn;
                });
                from = std::exchange(to, next);
            }
            const double area = geom::polygon_area_signed(face);
            // Leaves out empty faces, dead ends and the outer sides of the drawing, whose area is
            // negative. Of the faces around the point the smallest counts, so a point in an island
            // gets the island, not the room.
            if (area < 1e-6 || !geom::point_in_polygon(face, point)) continue;
            if (least == 0 || area < least) least = area;
        }
    }
    return least;
}

/// Compares the search with the simple method `area_among`, on random lines between the points of a
/// grid. Such lines often lie on each other, cross in one point, or end on other lines. If the grid
/// is rotated, rounding errors leave small gaps there.
TEST(LooseLines, BoundAreasWhereverTheyMeet) {
    for (unsigned seed = 0; seed < 300; ++seed) {
        std::mt19937 random(seed);
        const auto between = [&](double low, double high) {
            return std::uniform_real_distribution<double>(low, high)(random);
        };
        // Even seeds keep the exact grid. Odd ones move and rotate it, which leaves the areas as
        // they are.
        const Affine place = seed % 2 == 0
                                 ? Affine()
                                 : Affine::move({between(-5e6, 5e6), between(-5e6, 5e6)}) *
                                       Affine::rotate({}, between(0, 6));
        constexpr double side = 8;
        const auto somewhere = [&] {
            return P{std::round(between(0, side)), std::round(between(0, side))};
        };
        Plan plan;
        Lines lines;
        for (unsigned i = 0; i < 4 + seed % 40; ++i) {
            lines.push_back({somewhere(), somewhere()});
            // Only the plan gets the moved lines. `area_among` works with the whole numbers of the
            // grid, where its rounding to 1e-7 is reliable.
            plan.add(Line{place(lines.back().a), place(lines.back().b)});
        }
        for (int i = 0; i < 5; ++i) {
            const P point{between(0, side), between(0, side)};
            const auto found = plan.search(place(point), 1e-5);
            SCOPED_TRACE(::testing::Message() << "seed " << seed << ", point " << i);
            EXPECT_NEAR(found ? geom::polygon_area_signed(found->loops.front()) : 0,
                        area_among(lines, point), 1e-3);
        }
    }
}

TEST(United, HasOneOutlineAroundAllThatHangsTogether) {
    const auto square = [](double low, double high) {
        return Loop{{low, low}, {high, low}, {high, high}, {low, high}};
    };
    const struct {
        std::vector<Loop> loops;
        std::size_t outlines;
        double area;
    } cases[] = {
        {{square(0, 10), square(5, 15), square(100, 110), square(102, 105)}, 3, 175 + 100 + 9},
        {{square(0, 10), square(0, 10), square(2, 5)}, 2, 100 + 9},
        {{square(0, 10), {{10, 0}, {20, 0}, {20, 10}, {10, 10}}}, 1, 200},
        {{square(0, 10), {{-5, 4}, {15, 4}, {15, 6}, {-5, 6}}}, 1, 120},
        // The left sides of the loops differ only by rounding errors.
        {{square(0, 10), {{1e-15, 0}, {10, 0}, {10, 10}, {-1e-15, 10}}}, 1, 100},
        {{square(0, 10), {{-1e-15, 8}, {1e-15, 2}, {20, 5}}}, 1, 100 + 15},
        {{}, 0, 0},
    };
    for (const auto& c : cases) {
        // At the far place an offset of 1e-15 is lost in the addition, so the cases with tiny
        // differences are meaningful at the origin.
        for (const P away : {P{0, 0}, P{5e6, -5.5e6}}) {
            std::vector<Loop> loops = c.loops;
            for (Loop& loop : loops)
                for (P& corner : loop) corner = corner + away;
            double area = 0;
            const auto outlines = united(std::move(loops), 1e-3);
            ASSERT_TRUE(outlines);
            for (const Loop& loop : *outlines) area += std::abs(geom::polygon_area_signed(loop));
            EXPECT_EQ(outlines->size(), c.outlines);
            EXPECT_NEAR(area, c.area, 1e-3);
        }
    }
}

TEST(United, IsAbsentWhereTooManyLinesRunSideBySide) {
    Loop skein;
    // Zigzags between x = 0 and x = 10 and rises by only 3e-5 in total, far less than the
    // tolerance of 1e-3. The result must be absent instead of a wrong or endless union.
    for (int i = 0; i < 30'000; ++i) skein.push_back({i % 2 * 10.0, i * 1e-9});
    EXPECT_FALSE(united({skein, {{5, -5}, {15, -5}, {15, 5}, {5, 5}}}, 1e-3));
}

}  // namespace
}  // namespace quv::hatch
