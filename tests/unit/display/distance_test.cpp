/*
 * Checks how far a point lies from the visible shape of an entity, and which points tess::outlines
 * returns for a polyline. The distance test lists entities with a point and the expected distance,
 * and sends each case through Drawing::distance. Inside a filled area, a text box or the width of
 * a polyline the distance is 0; for a block that does not exist it is infinite.
 */
#include <gtest/gtest.h>

#include "drawn.h"

namespace quv {
namespace {

TEST(Distance, IsToWhatAnEntityShows) {
    Drawing drawing;
    Entity ray = entity_of(Line{{0, 0}, {1, 0}}), endless = ray;
    ray.props.set_flag("constructionRay", true);
    // With the flag present but false, the line runs on both ways, so x = -300 still measures 2.
    // The ray stops at its start, from which (-3, 4) measures 5.
    endless.props.set_flag("constructionRay", false);
    Entity wide = entity_of(Pline{{{0, 0}, {10, 0}}, {}, false});
    // Half of the width lies on either side, so the band reaches y = 1: (5, 0.9) is inside, and
    // (5, 3) is 2 away.
    wide.props.set_number("constantWidth", 2);
    drawing.put_block("B", {entity_of(Line{{0, 0}, {1, 0}})});
    drawing.put_block("T", {entity_of(Text{{0, 0}, 1, 0, "Hall"})});
    Insert array = reference("B");
    ArrayDef items;
    // Copies stand 10 apart, so the one that starts at (500, 500) is the nearest to (500.5, 503).
    items.k = ArrayDef::Rect{100, 100, 10, 10};
    array.arr = Shared<ArrayDef>(items);
    Hatch hatch;
    // The second loop is a hole: (5, 5.5) lies in it, 0.5 from its edge at y = 6.
    hatch.loops = {{{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {{4, 4}, {6, 4}, {6, 6}, {4, 6}}};

    const Shared<Dim> dim(Dim{.b = {40, 0}, .loc = {0, 8}});
    const Leader leader{{{0, 0}, {0, 20}, {10, 20}}, "Hall", 2.5};
    const Shared<Table> table(Table{.rows = {10}, .cols = {30}});

    const struct {
        Entity entity;
        P point;
        double distance;
    } cases[] = {
        {entity_of(Line{{0, 0}, {1, 0}}), {4, 4}, 5},
        {ray, {100, 2}, 2},
        {ray, {-3, 4}, 5},
        {endless, {-300, 2}, 2},
        {wide, {5, 0.9}, 0},
        // This point lies beside the polyline, but a click there may still pick it.
        {wide, {5, 3}, 2},
        {entity_of(Text{{0, 0}, 2, 0, "i"}), {0.1, 1}, 0},
        {entity_of(Text{{0, 0}, 2, 0, "i"}), {0.1, 5}, 3},
        {entity_of(Text{{0, 0}, 2, pi / 4, "a long text on a slope"}), {10, 10.5}, 0},
        {entity_of(Text{{0, 0}, 2, pi / 4, "a long text on a slope"}), {10, 0}, std::sqrt(50)},
        {entity_of(dim), {20, 11}, 0},    // on the text of the dimension
        {entity_of(dim), {5, 4}, 4},      // between the lines of the dimension
        {entity_of(leader), {3, 10}, 3},  // beside the line of the leader
        {entity_of(leader), {12.5, 20.5}, 0},
        {entity_of(table), {15, -5}, 0},
        {entity_of(Shared<Hatch>(hatch)), {1, 1}, 0},
        {entity_of(Shared<Hatch>(hatch)), {5, 5.5}, 0.5},
        {entity_of(Shared<Hatch>(hatch)), {5, 12}, 2},
        {entity_of(Wipeout{{{0, 0}, {9, 0}, {9, 9}}}), {6, 3}, 0},
        {entity_of(array), {500.5, 503}, 3},
        {entity_of(reference("T")), {0.5, 0.5}, 0},
        {entity_of(reference("none")), {0, 0}, std::numeric_limits<double>::infinity()},
    };
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const double found = drawing.distance(cases[i].entity, cases[i].point);
        // Infinity minus infinity is NaN, so this case cannot be checked by a difference.
        if (std::isinf(cases[i].distance)) {
            EXPECT_TRUE(std::isinf(found)) << "case " << i;
        } else {
            EXPECT_NEAR(found, cases[i].distance, 1e-9) << "case " << i;
        }
    }
}

TEST(Outlines, FollowTheCentrelineWhateverTheWidth) {
    Drawing drawing;
    Entity wide = entity_of(Pline{{{0, 0}, {10, 0}, {10, 10}}, {}, true});
    wide.props.set_number("constantWidth", 2);
    auto found = tess::outlines(wide, drawing.styles(), 0.01);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_TRUE(found[0].closed);
    EXPECT_EQ(found[0].points, (std::vector<P>{{0, 0}, {10, 0}, {10, 10}}));

    // The polyline is not closed, but ends where it begins. Its arcs must be divided into chords,
    // as in a closed polyline.
    const Entity lens = entity_of(Pline{{{0, 0}, {10, 0}, {0, 0}}, {0.5, 0.5}, false});
    found = tess::outlines(lens, drawing.styles(), 0.01);
    EXPECT_TRUE(found[0].closed);
    // Without chords, only the two distinct corners would remain.
    EXPECT_GT(found[0].points.size(), 10u);
    // The loop is marked as closed, so its first point must not be repeated at the end.
    EXPECT_FALSE(near(found[0].points.front(), found[0].points.back()));
}

}  // namespace
}  // namespace quv
