#include "ui/canvas/overlays/light_areas.h"

#include <gtest/gtest.h>

#include <tuple>
#include <vector>

namespace quv::ui {
namespace {

using Pieces = std::vector<std::tuple<float, float, bool>>;

Pieces pieces(const LightAreas& light_areas, P a, P b) {
    Pieces all;
    light_areas.each_piece(
        a, b, [&](float from, float to, bool is_light) { all.emplace_back(from, to, is_light); });
    return all;
}

TEST(LightAreas, CutsLinesWhereItChanges) {
    const LightAreas::Outline paper{{100, 100}, {300, 100}, {300, 200}, {100, 200}};
    const LightAreas desk, sheet(paper);
    const LightAreas in_viewport(paper, {{200, 150}, {500, 150}, {500, 250}, {200, 250}});
    const LightAreas in_turned_one(paper, {{400, 100}, {500, 200}, {400, 300}, {300, 200}});
    EXPECT_EQ(pieces(desk, {0, 150}, {400, 150}), (Pieces{{0, 1, false}}));
    EXPECT_EQ(pieces(sheet, {0, 150}, {400, 150}),
              (Pieces{{0, 0.25, false}, {0.25, 0.75, true}, {0.75, 1, false}}));
    EXPECT_EQ(pieces(sheet, {150, 150}, {150, 150}), (Pieces{{0, 1, true}}));
    EXPECT_EQ(pieces(sheet, {0, 50}, {400, 50}), (Pieces{{0, 1, false}}));
    // The viewport reaches out of the paper. A line through both has a light background all along.
    EXPECT_EQ(pieces(in_viewport, {100, 175}, {500, 175}), (Pieces{{0, 1, true}}));
    EXPECT_EQ(pieces(in_viewport, {400, 0}, {400, 200}),
              (Pieces{{0, 0.75, false}, {0.75, 1, true}}));
    // Beyond the slanted edge of a viewport, the background is dark, even inside the bounding box
    // of the viewport.
    EXPECT_EQ(pieces(in_turned_one, {310, 150}, {510, 150}),
              (Pieces{{0, 0.2f, false}, {0.2f, 0.7f, true}, {0.7f, 1, false}}));
}

}  // namespace
}  // namespace quv::ui
