/*
 * Checks how a view of 800 by 600 pixels turns boxes, zoom factors and a covered strip into a
 * center and a scale in pixels per unit.
 */
#include "app/view/view.h"

#include <gtest/gtest.h>

#include <cmath>

namespace quv {
namespace {

TEST(View, ZoomsToBoxes) {
    View view;
    view.zoom_box({{0, 0}, {100, 50}});
    EXPECT_EQ(view.center, (P{50, 25}));
    // The width decides: min(800 / 100, 600 / 50) = 8, and `zoom_box` leaves a margin by taking
    // 0.9 of it. `zoom_window` takes all 8.
    EXPECT_DOUBLE_EQ(view.scale, 7.2);
    view.zoom_window({{0, 0}, {100, 50}});
    EXPECT_DOUBLE_EQ(view.scale, 8);
    view.zoom_box({{5, 5}, {5, 5}});  // a single point
    // A box without a size counts as 1e-6 units high.
    EXPECT_DOUBLE_EQ(view.scale, 600 / 1e-6 * 0.9);

    // Boxes that are reversed or contain NaN leave the view as it was.
    view.zoom_window({{5, 5}, {0, 0}});
    view.zoom_window({{0, 0}, {1, std::nan("")}});
    EXPECT_EQ(view.center, (P{5, 5}));
    view.zoom_box({});
    EXPECT_EQ(view.center, (P{150, 100}));
    EXPECT_EQ(view.scale, 3);
}

TEST(View, ZoomsBesideWhatFloatsOverIt) {
    View view;
    view.covered = 100;
    const BBox box{{0, 0}, {100, 50}};
    view.zoom_window(box);
    EXPECT_DOUBLE_EQ(view.scale, 8);
    // The strip of 100 pixels lies at the bottom. The box is 50 * 8 = 400 pixels high and centered
    // in the remaining 500, so it reaches from 50 to 450.
    EXPECT_EQ(view.world_to_screen({0, 0}), (ScreenPoint{0, 450}));
    EXPECT_EQ(view.world_to_screen({100, 50}), (ScreenPoint{800, 50}));
    view.covered = 5000;
    view.zoom_box(box);
    // At most 200 pixels count as covered, so the center is at (600 - 200) / 2.
    EXPECT_EQ(view.world_to_screen({50, 25}), (ScreenPoint{400, 200}));
}

TEST(View, KeepsWhatLiesUnderThePointer) {
    View view;
    const ScreenPoint pointer{700, 100};
    const P before = view.screen_to_world(pointer);
    view.zoom_at(pointer, 1.7);
    EXPECT_NEAR(distance(view.screen_to_world(pointer), before), 0, 1e-9);
}

TEST(View, StaysWithinItsScales) {
    View view;
    for (int i = 0; i < 100; ++i) view.zoom_by(1e10);
    EXPECT_EQ(view.scale, View::max_scale);
    view.zoom_by(0);
    EXPECT_EQ(view.scale, View::min_scale);
    view.zoom_by(std::nan(""));
    EXPECT_EQ(view.scale, View::min_scale);
}

}  // namespace
}  // namespace quv
