#include "display/scene/specks.h"

#include <gtest/gtest.h>

#include <cmath>

namespace quv {
namespace {

constexpr ColorWord white = 0xFFFFFFFF, red = 0xFF0000FF;

void add(VertexBuffer<PlainVertex>& lines, float x, float y, float x2, float y2, ColorWord color) {
    PlainVertex* ends = lines.add(2);
    ends[0] = {x, y, color, 0};
    ends[1] = {x2, y2, color, 0};
}

TEST(Specks, GiveWayToRowsThatCoverTheSame) {
    VertexBuffer<PlainVertex> lines;
    for (int i = 0; i < 100; ++i) {
        for (int k = 0; k < 100; ++k) {
            const float x = i * 0.5f, y = k * 0.5f;
            add(lines, x, y, x + 0.3f, y + 0.3f, i < 50 ? white : red);
        }
    }
    add(lines, 0, 0, 50, 50, white);  // a long line, which must not be replaced
    ASSERT_TRUE(merge_specks(lines, 1));
    EXPECT_LT(lines.size(), 600u);
    EXPECT_EQ(lines[1].x, 50);
    double covered[2]{};
    for (std::size_t i = 2; i < lines.size(); i += 2) {
        ASSERT_EQ(lines[i].y, lines[i + 1].y);
        covered[lines[i].color == red] += lines[i + 1].x - lines[i].x;
    }
    // Short lines that form a dense area are replaced by lines that are one pixel wide and half a
    // pixel apart. Their total length must be about right.
    for (const double length : covered) EXPECT_NEAR(length, 25 * 100, 150);
}

TEST(Specks, StayWhereTheyMakeALineThatWinds) {
    VertexBuffer<PlainVertex> lines;
    const auto at = [](int i) { return std::pair{i * 0.01f, 20 * std::sin(i * 0.002f)}; };
    for (int i = 0; i < 10'000; ++i) {
        const auto [x, y] = at(i);
        const auto [x2, y2] = at(i + 1);
        add(lines, x, y, x2, y2, white);
    }
    EXPECT_FALSE(merge_specks(lines, 1));
    EXPECT_EQ(lines.size(), 20'000u);
}

}  // namespace
}  // namespace quv
