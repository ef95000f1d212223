/*
 * Checks which position the pointer is corrected to when object snaps, the grid, ortho and
 * isometric axes, polar and tracked rays and a locked length compete for it. The tests of these
 * rules fill a question, hand it to find_cursor_point with a callback that supplies the objects
 * nearby, and compare the position, snap kind or rays that come back. Several change one field of
 * the same question and ask again, so earlier settings still apply. The last two tests cover an
 * object snap in a whole application and the tracking state, whose result depends on the order and
 * times of its calls.
 */
#include "app/pointer/cursor.h"
#include "app/pointer/pointer.h"

#include <gtest/gtest.h>

#include "typing.h"

namespace quv {
namespace {

const ObjectsAround nothing = [](P, const BBox&, Sought, const VisitObject&) {};
// Visits the same line whatever point and box are asked for, so the distance to the pointer has to
// be judged by the caller.
const ObjectsAround one_line = [](P, const BBox&, Sought, const VisitObject& visit) {
    Entity line;
    line.geom = Line{{0, 0}, {100, 0}};
    visit(line);
};

/// Returns a question for the corrected position of the pointer, with a base point. One pixel is
/// one unit.
CursorQuestion from(P base, P pointer) { return {.pointer = pointer, .base = base}; }

// Allows for the rounding errors of sines and projections. Tests that use EXPECT_EQ instead demand
// exact coordinates.
void expect_near(P found, P wanted) {
    EXPECT_NEAR(found.x, wanted.x, 1e-9);
    EXPECT_NEAR(found.y, wanted.y, 1e-9);
}

TEST(Cursor, ObjectSnapComesBeforeGridAndOrtho) {
    // The pointer is 5 units from the endpoint (100, 0). The grid would round to the same point,
    // but ortho would then move it to (100, 50), so the position shows which rule won.
    CursorQuestion q = from({50, 50}, {97, 4});
    q.axes.kind = DraftingAxes::Square;
    q.grid_step = 10;
    q.snap_modes = mode_bit(SnapKind::Endpoint);
    const CursorPoint snapped = find_cursor_point(q, one_line);
    EXPECT_EQ(snapped.snap, SnapKind::Endpoint);
    EXPECT_EQ(snapped.at, (P{100, 0}));

    q.snap_modes = 0;
    const CursorPoint on_grid = find_cursor_point(q, one_line);
    EXPECT_EQ(on_grid.snap, SnapKind::Grid);
    EXPECT_EQ(on_grid.at, (P{100, 50}));  // the grid point (100, 0), moved onto the nearer axis
}

// Halves go away from zero: -15 / 10 is -1.5 and becomes -2, which gives -20, while 15 becomes 20.
TEST(Cursor, RoundsToTheGridAwayFromZero) {
    for (const auto& [pointer, found] :
         {std::pair(P{13, 27}, P{10, 30}), {P{-15, 15}, P{-20, 20}}}) {
        EXPECT_EQ(find_cursor_point({.pointer = pointer, .grid_step = 10}, nothing).at, found);
    }
    // A step of 0 means no grid, so the position must come back as it is and never be divided by
    // the step.
    expect_near(find_cursor_point({.pointer = {1.5, 2}, .grid_step = 0}, nothing).at, {1.5, 2});
}

TEST(Cursor, KeepsToTheAxes) {
    const double root = std::sqrt(3.0);
    const DraftingAxes square{.kind = DraftingAxes::Square};
    const struct {
        DraftingAxes axes;
        P pointer, found;
    } cases[] = {
        {square, {10, 10}, {10, 0}},  // both axes are equally near: takes the horizontal one
        {square, {-3, 10}, {0, 10}},
        {DraftingAxes::of_isoplane("top"), {root, 1}, {root, 1}},
        {DraftingAxes::of_isoplane("top"), {-2 * root, 2}, {-2 * root, 2}},
        {DraftingAxes::of_isoplane("left"), {0.1, 8}, {0, 8}},
        {DraftingAxes::of_isoplane("right"), {0.1, 8}, {0, 8}},
        {DraftingAxes::of_isoplane("top"), {0, 8}, {2 * root, 2}},  // equally near: the first axis
    };
    for (const auto& c : cases) {
        expect_near(canvas::constrain_ortho_iso(c.pointer, {0, 0}, c.axes), c.found);
    }
}

TEST(Cursor, RoundsLengthsAlongIsometricAxes) {
    const P base{3, 4};
    for (const double degrees : {30.0, 150.0, 90.0}) {
        const bool upright = degrees == 90;
        // The pointer lies slightly beside the axis, and the base is not on a grid point. So the
        // length from the base must be rounded, here from about 103 to 100, and not the
        // coordinates.
        CursorQuestion q = from(base, base + at_angle(degrees * pi / 180) * 102.94 + P{0.2, 0});
        q.axes = DraftingAxes::of_isoplane(upright ? "left" : "top");
        q.grid_step = 10;
        const P found = find_cursor_point(q, nothing).at;
        expect_near(found, base + at_angle(degrees * pi / 180) * 100);
        // The cosine of pi / 2 comes out as about 6e-17 in doubles, which at a length of 100 is
        // enough to move x off 3. Upright results must be exact.
        if (upright) EXPECT_EQ(found, (P{3, 104}));
    }
}

TEST(Cursor, HoldsOnToPolarRays) {
    CursorQuestion q = from({0, 0}, {100, 12});
    q.polar_increment = 45;
    const CursorPoint held = find_cursor_point(q, nothing);
    EXPECT_EQ(held.at, (P{100, 0}));
    EXPECT_EQ(tracking_text(held, {}), "PolarTrack: 100.00 < 0°");
    q.pointer = {100, 50};
    EXPECT_EQ(find_cursor_point(q, nothing).at, q.pointer);  // too far from any ray
    q.axes.kind = DraftingAxes::Square;
    EXPECT_TRUE(find_cursor_point(q, nothing).rays.empty());

    // An increment below one degree counts as one degree.
    q = from({0, 0}, at_angle(0.5 * pi / 180) * 10'000);
    // With steps of 0.25 degrees, a ray would run right through the pointer at 0.5 degrees. With
    // steps of one degree, the nearest rays are about 87 units away.
    q.polar_increment = 0.25;
    EXPECT_EQ(find_cursor_point(q, nothing).rays.size(), 0);
}

TEST(Cursor, LeavesALineThroughATrackedPointSooner) {
    // A distance of 8 is still near enough for a tracked point, and 9 is not.
    CursorQuestion q{.pointer = {50, 8}, .tracked = {{0, 0}}};
    EXPECT_EQ(find_cursor_point(q, nothing).at, (P{50, 0}));
    q.pointer.y = 9;
    EXPECT_EQ(find_cursor_point(q, nothing).at, q.pointer);
    // The pointer is nearer to the ray through the tracked point, but too far away for it. The ray
    // through the base point attracts the pointer from further away.
    q.base = {-10, -3};
    // The ray through the base point runs at y = -3, 12 units from the pointer, and the one
    // through the tracked point at y = 0, 9 units from it.
    q.polar_increment = 90;
    EXPECT_EQ(find_cursor_point(q, nothing).at, (P{50, -3}));
}

TEST(Cursor, MeetsTwoRaysWhereTheyCross) {
    CursorQuestion q = from({0, 0}, {104, 57});
    q.polar_increment = 90;
    // The vertical through the first point and the horizontal through the second cross at (100,
    // 60), 5 units from the pointer. The text gives the length from each tracked point: -50 to 100
    // is 150, and 300 down to 60 is 240.
    q.tracked = {{100, 300}, {-50, 60}};
    const CursorPoint corner = find_cursor_point(q, nothing);
    expect_near(corner.at, {100, 60});
    EXPECT_EQ(tracking_text(corner, {}), "Track: 150.00 < 0°, 240.00 < 270°");

    // Rays that are almost parallel cross far away from the pointer. Such a crossing doesn't
    // attract the pointer.
    q = from({0, 0}, {1000, 5});
    // The ray at one degree from the base reaches y = 10 near x = 573, more than 400 units from
    // the pointer.
    q.polar_increment = 1;
    q.tracked = {{0, 10}};
    EXPECT_LT(distance(find_cursor_point(q, nothing).at, q.pointer), 20);
}

TEST(Cursor, KeepsALockedLength) {
    CursorQuestion q = from({10, 10}, {10, 90});
    q.locked_length = 25;
    expect_near(find_cursor_point(q, nothing).at, {10, 35});
    // Without a base point there is no direction to measure along. The locked number then replaces
    // x, and y follows the pointer.
    q.base.reset();
    EXPECT_EQ(find_cursor_point(q, nothing).at, (P{25, 90}));
}

TEST(Cursor, OrthoHoldsLengthsThatASnapWouldLeadAskew) {
    CursorQuestion q = from({50, 3}, {97, 4});
    q.snap_modes = mode_bit(SnapKind::Endpoint);
    q.locked_length = 20;
    const DraftingAxes square{.kind = DraftingAxes::Square};
    // Dividing the offset to the endpoint, (50, -3), by this ratio shortens it to the locked
    // length of 20. The result is about (69.96, 1.80), whereas ortho gives (70, 3). A chosen snap
    // overrides ortho.
    const double askew = distance({50, 3}, {100, 0}) / 20;
    const struct {
        DraftingAxes axes;
        bool chosen;
        P found;
    } cases[]{
        {square, false, {70, 3}},
        {DraftingAxes::of_isoplane("left"), false, P{50, 3} + at_angle(-pi / 6) * 20},
        {square, true, {50 + 50 / askew, 3 - 3 / askew}},
        {{}, false, {50 + 50 / askew, 3 - 3 / askew}},
    };
    for (const auto& c : cases) {
        q.axes = c.axes;
        q.snap_chosen = c.chosen;
        expect_near(find_cursor_point(q, one_line).at, c.found);
    }
}

TEST(Cursor, SnapsInsideThousandsOfOutlines) {
    Typing t;
    for (int i = 1; i <= 7000; ++i) {
        const double far = 10 * i;
        Entity outline;
        outline.geom = Pline{{{-far, -far}, {far, -far}, {far, far}, {-far, far}}, {}, true};
        t.doc().push_entity(outline);
    }
    // The outlines were put straight into the document, not through an edit, so the scene has to
    // be rebuilt before the pointer can find them.
    Space& space = t.app.space();
    space.scene.rebuild(space.doc, {});
    t.type({"LINE"});
    // The nearest corner belongs to outline 15. The boxes of all larger outlines contain the
    // pointer too, so a search by boxes finds thousands of candidates.
    t.app.cursor->pointer = space.view.world_to_screen({151, 151});
    EXPECT_EQ(pointer::leads_to(t.app), (P{150, 150}));
}

TEST(Tracking, TakesUpPointsOnWhichThePointerRests) {
    TrackingState state;
    const P point{1, 2};
    // The result is true while the point still waits to be tracked. A rest of 0.4 is too short,
    // and 0.45 is enough.
    EXPECT_TRUE(state.rest_on(point, 10));
    EXPECT_TRUE(state.rest_on(point, 10.4));
    EXPECT_TRUE(state.points().empty());
    EXPECT_FALSE(state.rest_on(point, 10.45));
    EXPECT_EQ(state.points(), std::vector{point});
    state.rest_on(point, 20);  // the point stays tracked as long as the pointer rests on it
    EXPECT_EQ(state.points().size(), 1);

    // The pointer has to leave the point first. Resting on it a second time then drops it from the
    // tracked points.
    state.rest_on({}, 21);
    state.rest_on(point, 22);
    state.rest_on(point, 23);
    EXPECT_TRUE(state.points().empty());

    // Each rest of 0.5 is long enough to track its point. The eighth point exceeds the limit and
    // pushes out the oldest one, (0, 0).
    for (int i = 0; i < 8; ++i) {
        state.rest_on(P{i * 1.0, 0}, 30 + i);
        state.rest_on(P{i * 1.0, 0}, 30.5 + i);
    }
    EXPECT_EQ(state.points().size(), TrackingState::most_points);
    EXPECT_EQ(state.points().front(), (P{1, 0}));
}

}  // namespace
}  // namespace quv
