/*
 * Builds the small drawings that hatch patterns repeat. The irregular ones pass one `Dice` through
 * helpers that append outlines, strokes and dots to a `PatternTile`; the regular ones list their
 * segments as coordinates. Since each draw advances the state of the `Dice`, adding, removing or
 * reordering a draw changes everything drawn after it in that tile.
 */
#include "display/hatch/tiles.h"

#include <cmath>
#include <cstdint>

namespace quv::hatch {
namespace {

using Segments = std::vector<std::pair<P, P>>;

/// A generator of random numbers that are at least 0 and less than 1 (Mulberry32).
class Dice {
  public:
    explicit Dice(std::uint32_t seed) : state_(seed) {}
    double operator()() {
        state_ += 0x6D2B79F5;
        // Shifts bind tighter than `^`, and the unsigned arithmetic is meant to wrap at 32 bits.
        // The largest result, 4294967295, divided by 4294967296 is still below 1.
        std::uint32_t t = (state_ ^ state_ >> 15) * (state_ | 1);
        t ^= t + (t ^ t >> 7) * (t | 61);
        return (t ^ t >> 14) / 4294967296.0;
    }
    /// Returns a random point in a square with sides of this length.
    P point(double side) {
        const double x = side * (*this)();
        return {x, side * (*this)()};
    }
    double angle() { return 2 * pi * (*this)(); }

  private:
    std::uint32_t state_;
};

void add_stone(P center, double radius, double turn, int corners, Dice& dice, Segments& out) {
    std::vector<P> outline;
    for (int i = 0; i < corners; ++i) {
        // Moves each corner to between 0.75 and 1.25 times the radius, so the stone looks uneven.
        const double reach = radius * (1 + (dice() - 0.5) * 0.5);
        outline.push_back(center + at_angle(i * 2 * pi / corners + turn) * reach);
    }
    // The remainder closes the outline: with 3 corners, the last segment runs from corner 2 to
    // corner 0.
    for (int i = 0; i < corners; ++i) out.emplace_back(outline[i], outline[(i + 1) % corners]);
}

void add_strokes(int count, double side, double length, Dice& dice, Segments& out) {
    for (int i = 0; i < count; ++i) {
        const P from = dice.point(side);
        // Only the start is sure to lie in the square. The end may stick out by up to `length`.
        out.emplace_back(from, from + at_angle(dice.angle()) * length);
    }
}

void add_dots(int count, double side, Dice& dice, std::vector<P>& out) {
    for (int i = 0; i < count; ++i) out.push_back(dice.point(side));
}

/// Adds three lines that lead away from a centre in different directions, with angles of 120°
/// between them. Each line runs from the distance `from` to the distance `to`.
void add_tripod(P center, double from, double to, Segments& out) {
    for (const double degrees : {90, 210, 330}) {
        const P way = at_angle(degrees * pi / 180);
        out.emplace_back(center + way * from, center + way * to);
    }
}

}  // namespace

PatternTile concrete_tile() {
    PatternTile tile{.width = 6, .height = 6};
    Dice dice(7);
    for (int i = 0; i < 9; ++i) {
        const P center = dice.point(6);
        // Radius and turn are drawn in statements of their own, because C++ doesn't fix the order
        // in which function arguments are evaluated.
        const double radius = 0.18 + 0.2 * dice();
        const double turn = dice.angle();
        add_stone(center, radius, turn, 3, dice, tile.segments);
    }
    add_strokes(6, 6, 0.35, dice, tile.segments);
    add_dots(40, 6, dice, tile.dots);
    return tile;
}

PatternTile sand_tile() {
    PatternTile tile{.width = 3, .height = 3};
    Dice dice(11);
    add_dots(70, 3, dice, tile.dots);
    add_strokes(5, 3, 0.08, dice, tile.segments);
    return tile;
}

PatternTile gravel_tile() {
    PatternTile tile{.width = 1, .height = 1};
    Dice dice(5);
    for (const P center : {P{0.15, 0.2}, P{0.55, 0.15}, P{0.85, 0.45}, P{0.35, 0.55}, P{0.7, 0.8},
                           P{0.15, 0.82}, P{0.5, 0.38}}) {
        const double radius = 0.07 + 0.06 * dice();
        // The cast cuts off decimals, so there are 5, 6 or 7 corners: a draw of 0.5 gives 5 + 1 =
        // 6.
        const int corners = 5 + static_cast<int>(3 * dice());
        const double turn = dice.angle();
        add_stone(center, radius, turn, corners, dice, tile.segments);
    }
    return tile;
}

PatternTile escher_tile() {
    PatternTile tile{.width = 1, .height = 0.866025, .row_shift = 0.5};
    add_tripod({0, 0}, 0, 0.3, tile.segments);
    // A triangle standing on its tip, centred on (0.5, 0.2887) like the tripod below. Its corners
    // are 0.14 from there and its sides 0.07, so the tripod's lines start 0.07 outside the middles
    // of the sides.
    const P tip{0.5, 0.1487}, right{0.6212, 0.3587}, left{0.3788, 0.3587};
    tile.segments.insert(tile.segments.end(), {{tip, right}, {right, left}, {left, tip}});
    add_tripod({0.5, 0.2887}, 0.14, 0.26, tile.segments);
    return tile;
}

PatternTile grass_tile() {
    return {.segments = {{{0, 0}, {0, 0.1875}},
                         {{0, 0}, {0.0663, 0.1414}},
                         {{0, 0}, {-0.0663, 0.1414}}},
            .width = 0.707107,
            .height = 0.707107,
            .row_shift = 0.353553};
}

PatternTile hexagon_tile() {
    const double a = 0.125, b = a * std::sqrt(3.0) / 2;
    // Two hexagons with sides of length `a`, the second moved by (1.5a, b). Each has just three of
    // its six sides here, because the neighbouring hexagons supply the others. Adding them would
    // draw lines twice.
    return {.segments = {{{-a / 2, b}, {a / 2, b}},
                         {{a / 2, b}, {a, 0}},
                         {{a, 0}, {a / 2, -b}},
                         {{a, 2 * b}, {2 * a, 2 * b}},
                         {{2 * a, 2 * b}, {2.5 * a, b}},
                         {{2.5 * a, b}, {2 * a, 0}}},
            .width = 3 * a,
            .height = 2 * b};
}

PatternTile honeycomb_tile() {
    const double b = 0.1, a = b * std::sqrt(3.0) / 2;
    // The same scheme with hexagons that stand on a corner: `b` is the side, and the second
    // hexagon is moved by (a, 1.5b).
    return {.segments = {{{a, -b / 2}, {a, b / 2}},
                         {{a, b / 2}, {0, b}},
                         {{0, b}, {-a, b / 2}},
                         {{2 * a, b}, {2 * a, 2 * b}},
                         {{2 * a, 2 * b}, {a, 2.5 * b}},
                         {{a, 2.5 * b}, {0, 2 * b}}},
            .width = 2 * a,
            .height = 3 * b};
}

PatternTile swamp_tile() {
    return {.segments = {{{-0.0625, 0}, {0.0625, 0}},
                         {{0, 0}, {0, 0.0625}},
                         {{-0.025, 0}, {-0.04, 0.045}},
                         {{0.025, 0}, {0.04, 0.045}}},
            .width = 0.5,
            .height = 0.433013,
            .row_shift = 0.25};
}

PatternTile parquet_tile() {
    PatternTile tile{.width = 24, .height = 12, .row_shift = 12};
    // Steps of 2 are exact in floating point, so the loop does reach 12. Both borders are needed,
    // since the adjoining square has lines in the other direction and none along the shared
    // border.
    for (double at = 0; at <= 12; at += 2) {
        tile.segments.push_back({{at, 0}, {at, 12}});
        tile.segments.push_back({{12, at}, {24, at}});
    }
    return tile;
}

}  // namespace quv::hatch
