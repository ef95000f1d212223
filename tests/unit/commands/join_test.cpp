#include <gtest/gtest.h>

#include <algorithm>
#include <numeric>
#include <random>

#include "commands/modify/join_paths.h"

// Selections so large that looking at every pair again after each merge would
// not end.
namespace quv::commands {
namespace {

constexpr std::size_t count = 50000;

struct Drawing {
    Document doc;
    UndoRecord record;
    EditContext edit{doc, record};

    /// Pieces of one course, in a random order and direction.
    Joined join(P (*place)(double share)) {
        std::vector<std::size_t> order(count);
        std::iota(order.begin(), order.end(), 0);
        std::mt19937 random(1);
        std::ranges::shuffle(order, random);
        Picks picks;
        for (const std::size_t i : order) {
            P a = place(static_cast<double>(i) / count), b = place((i + 1.0) / count);
            if (random() % 2) std::swap(a, b);
            picks.push_back(edit.add_new_entity(Line{a, b}));
        }
        return join_objects(edit, plan_join(doc, picks));
    }
};

TEST(Join, PutsManyLinesInARow) {
    Drawing d;
    const Joined joined = d.join([](double share) { return at_angle(2 * pi * share) * 1e4; });
    EXPECT_EQ(joined.sources, count);
    EXPECT_EQ(joined.results, 1U);
    const Pline* outline = d.doc.entity(0)->as<Pline>();
    ASSERT_TRUE(outline);
    EXPECT_TRUE(outline->closed);
    EXPECT_EQ(outline->pts.size(), count);
}

TEST(Join, MakesOneLineOfManyPieces) {
    Drawing d;
    const Joined joined = d.join([](double share) { return P{3e5, 4e5} * share; });
    EXPECT_EQ(joined.results, 1U);
    const Line* line = d.doc.entity(0)->as<Line>();
    ASSERT_TRUE(line);
    EXPECT_NEAR(distance(line->a, line->b), 5e5, 1e-3);
    EXPECT_EQ(d.doc.entities.live_count(), 1U);
}

TEST(Join, IgnoresArcsThatEndFarOutside) {
    Drawing d;
    // From near the origin to a million kilometres away.
    d.edit.add_new_entity(Arc{{0, 1e12}, 1e12, -pi / 2, 0});
    d.edit.add_new_entity(Arc{{0, 1}, 1, 0, 1});
    EXPECT_EQ(join_objects(d.edit, plan_join(d.doc, {0, 1})).results, 0U);
}

TEST(Join, TellsLinesThroughOnePointApart) {
    Drawing d;
    const P center{3e5, 4e5};
    Picks picks;
    for (std::size_t i = 0; i < count; ++i) {
        const double angle = 2 * pi * static_cast<double>(i) / count;
        picks.push_back(d.edit.add_new_entity(Line{center, center + at_angle(angle) * 1e3}));
    }
    const Joined joined = join_objects(d.edit, plan_join(d.doc, picks));
    EXPECT_EQ(joined.sources, count);
    EXPECT_EQ(joined.results, count / 2);
    for (std::size_t i = 0; i < count / 2; ++i) {
        const Line* line = d.doc.entity(i)->as<Line>();
        ASSERT_TRUE(line);
        EXPECT_NEAR(distance(line->a, line->b), 2e3, 1e-6);
    }
}

}  // namespace
}  // namespace quv::commands
