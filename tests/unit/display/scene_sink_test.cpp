/*
 * Feeds lines and triangles to a sink and inspects the lists of vertices that it fills. The sink
 * stores positions as floats relative to the origin of the view, and treats each line according to
 * the style that was set last. So the tests choose an origin and a style first, then draw, and
 * then read the lists.
 */
#include "display/scene/scene_sink.h"

#include <gtest/gtest.h>

#include "drawn.h"

namespace quv {
namespace {

TEST(SceneSink, RunsDashesOnAlongAChain) {
    SceneSink::Lists lists;
    SceneSink sink(lists, {}, 1000);
    LineStyle dashed;
    dashed.pattern = 1;
    dashed.lt_scale = 2;
    sink.set_line_style(dashed);
    sink.line({0, 0}, {10, 0}, 0xFF0000FF);
    sink.line({10, 0}, {10, 6}, 0xFF0000FF);
    sink.line({99, 0}, {99, 4}, 0xFF0000FF);  // not connected to the line before
    sink.set_line_style(dashed);              // begins the next entity
    sink.line({99, 4}, {99, 8}, 0xFF0000FF);
    ASSERT_EQ(lists.styled.size(), 4u);
    // The second line goes on where the dashes of the first ended, after 10 units. The third
    // starts anew because of the gap. The fourth touches the third, but setting the style in
    // between starts the pattern again.
    const double starts[] = {0, 10, 0, 0};
    for (int i = 0; i < 4; ++i) EXPECT_EQ(lists.styled[i].start, starts[i]);
    EXPECT_TRUE(lists.lines.empty());
}

TEST(SceneSink, CutsLongLinesWhereTheViewIs) {
    // The view lies at the beginning of the line, beside its middle part, and at its end.
    for (const P origin : {P{0, 0}, P{3e8, 5}, P{1e9, 0}}) {
        SceneSink::Lists lists;
        SceneSink sink(lists, origin, 1);
        sink.line({0, 0}, {1e9, 0}, 0);
        EXPECT_LT(lists.lines.size(), 200u);
        double at = 0 - origin.x;
        for (std::size_t i = 0; i < lists.lines.size(); i += 2) {
            const double from = lists.lines[i].x, to = lists.lines[i + 1].x;
            EXPECT_EQ(from, static_cast<float>(at)) << "a gap";
            const double away = std::min(std::abs(from), std::abs(to));
            // A piece may be about as long as its distance from the view: one that starts at 100
            // may reach 201. So the lengths double, and about 30 pieces are enough to get from 1
            // to 1e9.
            EXPECT_LE(to - from, std::max(away * 1.01, 1.0));
            at = to;
        }
        EXPECT_EQ(at, static_cast<float>(1e9 - origin.x));
    }
}

TEST(SceneSink, EndsLongHatchLinesOnlyOnce) {
    SceneSink::Lists lists;
    SceneSink sink(lists, {50, 0}, 10);
    sink.hatch_line({0, 0}, {100, 0}, true, 0);
    // More than four vertices mean at least three pieces, so there are joints to check between the
    // two real ends.
    ASSERT_GT(lists.lines.size(), 4u);
    for (std::size_t i = 0; i < lists.lines.size(); ++i) {
        const bool is_end = i == 0 || i + 1 == lists.lines.size();
        EXPECT_EQ(lists.lines[i].end(), is_end ? LineEnd::Edge : LineEnd::Joint);
    }
}

TEST(SceneSink, MarksMasksAndPaintsByBlockWhite) {
    SceneSink::Lists lists;
    SceneSink sink(lists, {100, 100}, 1000);
    LineStyle adaptive;
    adaptive.adaptive = 1;
    sink.set_line_style(adaptive);
    sink.mask_triangle({100, 100}, {101, 100}, {100, 101});
    sink.triangle({100, 100}, {101, 100}, {100, 101}, 0);
    EXPECT_EQ(lists.fills[0].adaptive(), 3u);
    // The corner at x = 100 is stored as 0, relative to the origin of the view.
    EXPECT_EQ(lists.fills[0].x, 0);
    EXPECT_EQ(lists.fills[3].adaptive(), 1u);
    EXPECT_EQ(lists.fills[3].color, 0xFFFFFFFFu);
}

TEST(SceneSink, KeepsColoursOfTheirOwnOnPaper) {
    SceneSink::Lists lists;
    SceneSink sink(lists, {}, 1000);
    LineStyle adaptive;
    adaptive.adaptive = 1;
    sink.set_line_style(adaptive);
    // The first corner of this gradient is white by chance. The second call draws the background of
    // a hatch. Neither may adapt its colours to the background of the canvas.
    sink.shaded_triangle({{0, 0}, {1, 0}, {0, 1}}, {0xFFFFFFFF, 0xFF0000FF, 0xFF00FFFF});
    sink.triangle({0, 0}, {1, 0}, {0, 1}, 0xFFFF0000);
    for (const PlainVertex& corner : lists.fills) EXPECT_EQ(corner.adaptive(), 0u);
}

}  // namespace
}  // namespace quv
