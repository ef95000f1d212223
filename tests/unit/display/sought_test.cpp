/*
 * Builds random splines and ellipses, samples points on each, and probes the resulting entity with
 * small boxes through runs_through. One probe per round covers a sampled point and must hit; a
 * second lies at a random place and only feeds the counters compared after the loop.
 */
#include "display/scene/sought.h"

#include <gtest/gtest.h>

#include <random>

#include "drawn.h"
#include "model/geometry/geom.h"

namespace quv {
namespace {

/// A search for curves near a point must find a curve at each of its points. It may also find a
/// curve that is far away from the point, but not often.
TEST(Sought, CurvesAreFoundWhereTheyRun) {
    // The fixed seed repeats the same sequence on each run, so the round number printed on failure
    // leads back to the same curve.
    std::mt19937 random(7);
    const auto any = [&](double from, double to) {
        return std::uniform_real_distribution(from, to)(random);
    };
    int found_beside = 0, looked_beside = 0;
    for (int i = 0; i < 4'000; ++i) {
        // Odd rounds lie far from the origin, where neighbouring float values are 0.25 apart.
        const P middle = i % 2 ? P{2'600'000, 1'200'000} : P{};
        Geom geom;
        std::vector<P> points;
        if (i % 3 == 0) {
            std::vector<P> control;
            std::vector<double> weights;
            for (int k = 0; k < 12; ++k) {
                control.push_back(middle + P{k * 10 + any(0, 8), any(-20, 20)});
                // Only rounds divisible by 12 get weights, as this branch already needs a multiple
                // of 3.
                if (i % 4 == 0) weights.push_back(any(0.1, 5));
            }
            const Spline spline{std::move(control), 2u + i % 2, {}, std::move(weights)};
            points = geom::spline_points(spline, 1e-4);
            geom = spline;
        } else {
            const Ellipse ellipse{
                .c = middle, .rx = any(1, 90), .ry = any(1, 90), .rot = any(0, 7)};
            const P along = at_angle(ellipse.rot), across{-along.y, along.x};
            for (int k = 0; k < 60; ++k) {
                const P at = at_angle(k * 0.1);
                points.push_back(middle + along * (at.x * ellipse.rx) +
                                 across * (at.y * ellipse.ry));
            }
            geom = ellipse;
        }
        const Entity entity = entity_of(geom);
        const P near = points[random() % points.size()];
        // The shift stays below the half width 0.5, so the box still holds the point: 0.4 leaves a
        // margin of 0.1.
        const P way{any(-0.4, 0.4), any(-0.4, 0.4)};
        EXPECT_TRUE(
            runs_through(entity, BBox::around(near + way - P{0.5, 0.5}, near + way + P{0.5, 0.5})))
            << i;
        const P far = middle + P{any(0, 110), any(-20, 20)};
        const auto is_close = [&](P point) { return distance(point, far) < 6; };
        if (std::ranges::any_of(points, is_close)) continue;
        ++looked_beside;
        found_beside += runs_through(entity, BBox::around(far - P{0.5, 0.5}, far + P{0.5, 0.5}));
    }
    // This also fails if fewer than five probes were counted, since the quotient is then 0.
    EXPECT_LT(found_beside, looked_beside / 5);
}

}  // namespace
}  // namespace quv
