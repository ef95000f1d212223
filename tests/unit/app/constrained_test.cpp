#include <gtest/gtest.h>

#include "app/drawings/steps.h"
#include "typing.h"

// Checks what happens to objects that follow a line or a circle by a constraint, when this line or
// circle is cut, joined or mirrored.
namespace quv {
namespace {

struct Constrained : Typing {
    EntityIndex add(Geom geom) {
        EntityIndex index = 0;
        app.edit("Draw", [&](EditContext& edit) { index = edit.add_new_entity(std::move(geom)); });
        return index;
    }
    void run(std::string_view command, std::vector<CommandInput> answers) {
        app.start(command);
        for (const CommandInput& answer : answers) app.feed(answer);
        app.cancel();
    }
    /// Adds a small circle, a hole, whose centre follows the point `at` of another object.
    EntityIndex hole_on(EntityIndex index, P at) {
        const EntityIndex hole = add(Circle{at, 1});
        run("GCCOINCIDENT", {PickedObject{index, at}, PickedObject{hole, at}});
        return hole;
    }
    P center(EntityIndex hole) { return shape<Circle>(hole)->c; }
    void move(Picks objects) { run("MOVE", {std::move(objects), P{0, 0}, P{0, 5}}); }
};

TEST(Constrained, HolesStayWhenTheirLinesAreJoined) {
    Constrained t;
    const EntityIndex first = t.add(Line{{0, 0}, {10, 0}}), second = t.add(Line{{30, 0}, {10, 0}});
    const EntityIndex left = t.hole_on(first, {0, 0}), middle = t.hole_on(first, {10, 0});
    const EntityIndex also_middle = t.hole_on(second, {10, 0}), right = t.hole_on(second, {30, 0});
    const EntityIndex parallel = t.add(Line{{0, 3}, {7, 3}});
    t.run("GCPARALLEL", {PickedObject{second, {20, 0}}, PickedObject{parallel, {2, 3}}});
    t.run("DCLINEAR", {PickedObject{first, {5, 0}}, 10.0});

    t.run("JOIN", {Picks{first, second}});
    EXPECT_EQ(t.shape<Line>(first)->b, (P{30, 0})) << "it has no fixed length any more";
    const P places[] = {{0, 0}, {10, 0}, {10, 0}, {30, 0}};
    const EntityIndex holes[] = {left, middle, also_middle, right};
    for (std::size_t i = 0; i < 4; ++i) EXPECT_EQ(t.center(holes[i]), places[i]);

    t.move({first});
    EXPECT_EQ(t.center(left), (P{0, 5}));
    EXPECT_EQ(t.center(middle), (P{10, 0}));
    EXPECT_EQ(t.center(also_middle), (P{10, 0}));
    EXPECT_EQ(t.center(right), (P{30, 5}));
    t.run("ROTATE", {Picks{first}, P{0, 5}, 90.0});
    EXPECT_NEAR(t.shape<Line>(parallel)->b.y, 10, 1e-9);

    for (int i = 0; i < 3; ++i) steps::undo(t.app);
    t.move({first});
    EXPECT_EQ(t.center(middle), (P{10, 5}));
}

/// After JOIN, no line may follow itself, and no two objects may follow each other.
TEST(Constrained, LinesThatFollowOneAnotherCanBeJoined) {
    Constrained t;
    const EntityIndex first = t.add(Line{{0, 0}, {10, 0}}), second = t.add(Line{{10, 0}, {30, 0}});
    const EntityIndex hole = t.hole_on(first, {0, 0}), other = t.hole_on(first, {0, 0});
    t.run("GCCOINCIDENT", {PickedObject{first, {10, 0}}, PickedObject{second, {10, 0}}});
    t.run("JOIN", {Picks{second, first}});
    ASSERT_TRUE(t.shape<Line>(second));
    t.run("OVERKILL", {Picks{hole, other}});
    ASSERT_FALSE(t.doc().entity(other));
    t.move({second});
    EXPECT_EQ(t.center(hole), (P{0, 5}));
    EXPECT_EQ(t.shape<Line>(second)->b, (P{30, 5}));
}

TEST(Constrained, HolesGoOnFollowingWhatWasDoubled) {
    Constrained t;
    const EntityIndex flange = t.add(Circle{{0, 0}, 20}), doubled = t.add(Circle{{0, 0}, 20});
    const EntityIndex hole = t.hole_on(doubled, {0, 0});
    t.run("OVERKILL", {Picks{flange, doubled}});
    t.move({flange});
    EXPECT_EQ(t.center(hole), (P{0, 5}));
}

/// If a circle is cut open, it has no centre that a hole could follow. Once the circle is whole
/// again, the hole follows it again. But if the hole is no longer at the centre, it must not jump
/// there.
TEST(Constrained, AFlangeThatIsClosedAgainLeadsItsHoles) {
    for (const bool moved : {false, true}) {
        Constrained t;
        const EntityIndex flange = t.add(Circle{{0, 0}, 20});
        const EntityIndex hole = t.hole_on(flange, {0, 0});
        t.run("BREAK", {PickedObject{flange, {20, 0}}, P{0, 20}});
        ASSERT_TRUE(t.shape<Arc>(flange));
        if (moved) t.move({flange});
        const Arc open = *t.shape<Arc>(flange);
        const EntityIndex rest = t.add(Arc{open.c, open.r, open.a2, open.a1});
        t.run("JOIN", {Picks{flange, rest}});
        ASSERT_TRUE(t.shape<Circle>(flange));
        EXPECT_EQ(t.center(hole), (P{0, 0}));
        t.move({flange});
        EXPECT_EQ(t.center(hole), (P{0, moved ? 0.0 : 5.0}));
    }
}

TEST(Constrained, HolesStayWhereAnEndIsCutOff) {
    Constrained t;
    const EntityIndex line = t.add(Line{{0, 0}, {30, 0}}), edge = t.add(Line{{20, -5}, {20, 5}});
    const EntityIndex left = t.hole_on(line, {0, 0}), right = t.hole_on(line, {30, 0});
    t.run("TRIM", {PickedObject{line, {25, 0}}});
    EXPECT_EQ(t.shape<Line>(line)->b, (P{20, 0}));
    EXPECT_EQ(t.center(right), (P{30, 0}));
    t.move({line});
    EXPECT_EQ(t.center(left), (P{0, 5}));
    EXPECT_EQ(t.center(right), (P{30, 0}));

    // EXTEND moves the end of a line, and a hole that follows this end moves along.
    const EntityIndex ahead = t.hole_on(edge, {20, 5});  // EXTEND stops at this circle
    t.run("EXTEND", {PickedObject{edge, {20, 4}}});
    EXPECT_EQ(t.center(ahead), (P{20, 6}));
}

TEST(Constrained, ACornerLeavesFixedLengthsAlone) {
    Constrained t;
    const EntityIndex first = t.add(Line{{0, 0}, {30, 0}}), second = t.add(Line{{0, 0}, {0, 30}});
    t.run("DCLINEAR", {PickedObject{second, {0, 5}}, 30.0});
    const std::size_t steps = t.app.drawing().steps.undo.size();
    const auto round = [&](double radius) {
        t.run("FILLET", {Option{"Radius"}, radius, PickedObject{first, {20, 0}},
                         PickedObject{second, {0, 20}}});
    };
    t.app.log.clear();
    round(5);
    EXPECT_TRUE(std::ranges::count(t.app.log,
                                   "That would change a length that is fixed at 30. Edit or delete "
                                   "constraint 1 with PARAMETERS.",
                                   &LogLine::text));
    EXPECT_EQ(t.doc().entities.live_count(), 2U);
    EXPECT_EQ(t.shape<Line>(first)->a, (P{0, 0}));
    EXPECT_EQ(t.app.drawing().steps.undo.size(), steps);
    t.run("PARAMETERS", {Option{"Delete"}, 1.0});
    round(5);
    EXPECT_EQ(t.doc().entities.live_count(), 3U);
}

/// A line with a constraint of its length can't be cut. The constraint would make the rest as long
/// as before, and might move the end that was not cut.
TEST(Constrained, ALineOfFixedLengthIsNeitherCutNorLengthened) {
    Constrained t;
    const EntityIndex line = t.add(Line{{0, 0}, {60, 0}});
    for (const double x : {-10, 20, 40, 70}) t.add(Line{{x, -5}, {x, 5}});
    t.run("DCLINEAR", {PickedObject{line, {30, 0}}, 60.0});
    const std::size_t steps = t.app.drawing().steps.undo.size();
    const auto at = [line](double x) { return PickedObject{line, {x, 0}}; };
    const std::pair<const char*, std::vector<CommandInput>> edits[] = {
        {"TRIM", {at(10), at(30), at(50)}},
        {"TRIM", {Option{"Fence"}, P{10, -1}, P{10, 1}, Enter{}}},
        {"BREAK", {at(30), P{35, 0}}},
        {"BREAK", {at(30), P{-5, 0}}},
        {"BREAKATPOINT", {at(30), P{30, 0}}},
        {"EXTEND", {at(1), at(59)}},
        {"LENGTHEN", {Option{"Delta"}, 5.0, at(1), at(59)}},
    };
    for (const auto& [command, answers] : edits) {
        t.app.log.clear();
        t.run(command, answers);
        EXPECT_TRUE(std::ranges::any_of(t.app.log, [](const LogLine& said) {
            return said.text.starts_with("That would change a length that is fixed at 60.");
        })) << command;
        EXPECT_EQ(t.doc().entities.live_count(), 5U) << command;
        EXPECT_EQ(*t.shape<Line>(line), (Line{{0, 0}, {60, 0}})) << command;
        EXPECT_EQ(t.app.drawing().steps.undo.size(), steps) << command;
    }
}

TEST(Constrained, AnEndThatIsPulledAwayGoesBackAlone) {
    Constrained t;
    const EntityIndex floor = t.add(Line{{0, 0}, {100, 0}}),
                      wall = t.add(Line{{100, 0}, {100, 50}});
    t.run("GCCOINCIDENT", {PickedObject{floor, {100, 0}}, PickedObject{wall, {100, 0}}});
    const std::size_t steps = t.app.drawing().steps.undo.size();
    const auto draw = [&](EntityIndex line, Line shape) {
        t.app.edit("Pull", [&](EditContext& edit) { edit.set_geom(line, shape); });
    };
    for (const double length : {0.0, 50.0}) {
        if (length > 0) t.run("DCLINEAR", {PickedObject{wall, {100, 30}}, length});
        t.app.log.clear();
        draw(wall, Line{{120, 0}, {100, 50}});
        EXPECT_EQ(*t.shape<Line>(wall), (Line{{100, 0}, {100, 50}}));
        EXPECT_TRUE(
            t.app.log.back().text.starts_with("Object 2 was adjusted to meet constraint 1 "));
    }
    EXPECT_EQ(t.app.drawing().steps.undo.size(), steps + 1) << "but for the fixed length";
    t.move({wall});
    EXPECT_EQ(*t.shape<Line>(wall), (Line{{100, 0}, {100, 50}}));
    draw(floor, Line{{0, 0}, {120, 0}});
    EXPECT_EQ(*t.shape<Line>(wall), (Line{{120, 0}, {120, 50}})) << "it follows as a whole";
}

/// Mirrors a line (`line`) together with the line that it follows (`leader`). The angle of `leader`
/// is also constrained, so this constraint turns `leader` back.
TEST(Constrained, AMirroredLineTurnsAsLittleAsItNeeds) {
    Constrained t;
    const EntityIndex fixed = t.add(Line{{0, 0}, {10, 0}}), leader = t.add(Line{{0, 5}, {10, 5}});
    const EntityIndex line = t.add(Line{{0, 10}, {10, 10}});
    t.run("DCANGULAR", {PickedObject{fixed, {5, 0}}, PickedObject{leader, {5, 5}}, 0.0});
    t.run("GCPARALLEL", {PickedObject{leader, {5, 5}}, PickedObject{line, {5, 10}}});
    t.run("MIRROR", {Picks{leader, line}, P{20, 0}, P{20, 1}, Option{"Yes"}});
    EXPECT_EQ(t.shape<Line>(leader)->b, (P{50, 5}));
    EXPECT_EQ(t.shape<Line>(line)->a, (P{40, 10}));
    EXPECT_EQ(t.shape<Line>(line)->b, (P{30, 10}));
}

}  // namespace
}  // namespace quv
