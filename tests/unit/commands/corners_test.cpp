#include "commands/modify/corners.h"

#include <gtest/gtest.h>

#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// With coordinates as large as those of a survey, a pick close to the corner is too inaccurate to
/// give a direction. The direction has to come from the line.
TEST(Corners, CutLinesAlongThemselves) {
    const Line line{{5000000.25, 5300000.5}, {5000070.75, 5300090.125}};
    const Line other{{5000000.5, 5300060.25}, {5000090.75, 5300030.5}};
    const P pick = *geom::crossing(line, other) + P{1e-7, 2e-7};
    const auto corner = corner_of_lines({line, pick}, {other, other.a}, Chamfer{20, 20});
    ASSERT_TRUE(corner);
    const Line cut = std::get<Line>(*corner->first);
    EXPECT_NEAR(cross(unit_towards(line.a, line.b), cut.b - line.a), 0, 1e-8);
}

}  // namespace
}  // namespace quv::commands
