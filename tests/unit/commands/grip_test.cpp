/*
 * Moves single grips of shapes with stretch_grip() and checks the shapes that result. pulled()
 * looks up where a grip is, moves it by a fixed step and returns the shape as text, so that one
 * table can hold shapes of all kinds; the test of arcs calls stretch_grip() directly, as it
 * compares numbers with a tolerance.
 */
#include <gtest/gtest.h>

#include "commands/modify/grip_edit.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// Returns a shape after one of its grips was moved by (3, 4).
std::optional<std::string> pulled(const Geom& geom, std::size_t number) {
    const P at = geom::entity_key_points(geom)[number];
    const auto shape = stretch_grip({.geom = geom}, {0, number, at}, at + P{3, 4});
    return shape ? std::optional(record_text(*shape)) : std::nullopt;
}

TEST(Grips, MoveWhatTheyStandFor) {
    const Geom line = Line{{0, 0}, {10, 0}};
    const Geom circle = Circle{{0, 0}, 5};
    const Geom corner = Pline{Points{{0, 0}, {10, 0}, {10, 10}}, Numbers{0, 1, 0}, true};
    Dim radius{.kind = DimKind::Radius, .a = {1, 1}, .loc = {7, 7}};
    Dim measured{.kind = DimKind::Aligned, .a = {0, 0}, .b = {9, 0}, .loc = {4, 5}};
    // Grip 1 of the line is its middle, which takes both ends along. Grip 1 of the circle goes
    // from (5, 0) to (8, 4), so the radius becomes hypot(8, 4), about 8.94.
    const struct {
        Geom geom;
        std::size_t grip;
        Geom expected;
    } cases[] = {
        {line, 0, Line{{3, 4}, {10, 0}}},
        {line, 1, Line{{3, 4}, {13, 4}}},
        {line, 2, Line{{0, 0}, {13, 4}}},
        {circle, 0, Circle{{3, 4}, 5}},
        {circle, 1, Circle{{0, 0}, std::hypot(8, 4)}},
        {corner, 1, Pline{Points{{0, 0}, {13, 4}, {10, 10}}, Numbers{0, 1, 0}, true}},
        {Text{.p = {1, 1}, .s = "a"}, 0, Text{.p = {4, 5}, .s = "a"}},
        {Shared(radius), 0, Shared(Dim{.kind = DimKind::Radius, .a = {1, 1}, .loc = {10, 11}})},
        {Shared(measured), 1,
         Shared(Dim{.kind = DimKind::Aligned, .a = {0, 0}, .b = {12, 4}, .loc = {4, 5}})},
    };
    for (const auto& c : cases) EXPECT_EQ(pulled(c.geom, c.grip), record_text(c.expected));
}

TEST(Grips, BendArcsThroughTheirOtherPoints) {
    const Geom arc = Arc{{0, 0}, 5, 0, pi};
    const auto bent = stretch_grip({.geom = arc}, {0, 3, {0, 5}}, {0, 2.5});
    ASSERT_TRUE(bent);
    const Arc& flat = std::get<Arc>(*bent);
    // The ends stay at (5, 0) and (-5, 0), and the arc is now 2.5 high: r = (5² + 2.5²) / (2 ·
    // 2.5) = 6.25, and the centre lies at 2.5 - 6.25 = -3.75.
    EXPECT_NEAR(flat.r, 6.25, 1e-9);
    EXPECT_NEAR(flat.c.y, -3.75, 1e-9);
    // The three points are then in line, and no circle goes through them.
    EXPECT_FALSE(stretch_grip({.geom = arc}, {0, 3, {0, 5}}, {0, 0})) << "onto the chord";
    EXPECT_FALSE(stretch_grip({.geom = Pline{Points{{0, 0}, {1, 0}}}}, {0, 2, {}}, {5, 5}));
}

}  // namespace
}  // namespace quv::commands
