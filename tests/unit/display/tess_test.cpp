/*
 * Draws curves, wide polylines and damaged shapes through a `Drawing` and measures the lines and
 * triangles that come out. Deviation, turning angle, bounding box and fill area are worked out
 * from the geometry and compared with the result. Most tests build a `Geom`, wrap it with
 * `entity_of` and hand it to `draw`, `bounds` or `distance`. The last test needs no drawing: it
 * resolves colors, widths and transparency from an entity and its layers.
 */
#include "display/tess/tess.h"

#include <gtest/gtest.h>

#include <random>

#include "drawn.h"

namespace quv {
namespace {

TEST(Tessellation, KeepsCurvesWithinTheTolerance) {
    Drawing drawing;
    // The curve of each case lies on one circle, so the same checks fit all of them. The arc from
    // 6 to 1 runs on through a full turn and covers 1 - 6 + 2 * pi. The polyline's bulge of 1
    // makes a half circle over the chord from (-7, 4) to (13, 4).
    const struct {
        Geom geom;
        P center;
        double r;
        double turn;  // total angle through which the chords turn
    } cases[] = {
        {Circle{{3, 4}, 10}, {3, 4}, 10, 2 * pi},
        {Arc{{3, 4}, 10, 1, 1}, {3, 4}, 10, 2 * pi},  // equal angles mean a full circle
        {Arc{{3, 4}, 10, 6, 1}, {3, 4}, 10, 2 * pi - 5},
        {Pline{{{-7, 4}, {13, 4}}, {1}, false}, {3, 4}, 10, pi},
        {Ellipse{{3, 4}, 10, 10, 0.7, {}, {}}, {3, 4}, 10, 2 * pi},
    };
    for (const auto& [geom, center, r, turn] : cases) {
        const Drawn drawn = drawing.draw(entity_of(geom), 0.05);
        double seen = 0;
        for (std::size_t i = 0; i < drawn.lines.size(); ++i) {
            const auto& [a, b, color, style] = drawn.lines[i];
            EXPECT_NEAR(distance(a, center), r, 1e-9);
            // A chord is farthest from its arc at its midpoint, so this one point shows the whole
            // deviation.
            EXPECT_GE(distance(midpoint(a, b), center), r - 0.05);
            if (i > 0) {
                EXPECT_EQ(a, drawn.lines[i - 1].b) << "the dashes would start anew";
            }
            // The difference of two directions jumps by a full turn where the angle wraps. The
            // remainder takes this jump out, so the sum is the real turning.
            seen += full_turn_remainder(direction(b - center) - direction(a - center));
        }
        EXPECT_NEAR(seen, turn, 1e-9);
    }
    // A tolerance of five times the radius would let the circle collapse, but it still gets four
    // chords.
    EXPECT_EQ(drawing.draw(entity_of(Circle{{}, 1}), 5).lines.size(), 4u);
    // Here a chord may span about 2 * sqrt(2e-12) = 2.8e-6 radians, which would take more than two
    // million chords. The limit of 2048 wins over the tolerance.
    EXPECT_EQ(drawing.draw(entity_of(Circle{{}, 1e9}), 1e-3).lines.size(), 2048u);
}

TEST(Bounds, AreThoseOfTheCurve) {
    Drawing drawing;
    // The fixed seed repeats the same shapes in each run, so the traced index leads back to the
    // failing one. An added call of `any` changes the shapes that follow it.
    std::mt19937 random(6);
    const auto any = [&](double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random);
    };
    const auto expect_near = [](const BBox& box, const BBox& wanted) {
        for (const P off : {box.min - wanted.min, box.max - wanted.max}) {
            EXPECT_NEAR(off.x, 0, 1e-3);
            EXPECT_NEAR(off.y, 0, 1e-3);
        }
    };
    for (int i = 0; i < 200; ++i) {
        Ellipse ellipse{{any(-9, 9), any(-9, 9)}, any(1, 50), any(0.1, 50), any(-9, 9), {}, {}};
        // One ellipse in four stays whole. The others get angles that can pass a full turn in both
        // directions and can end below their start.
        if (i % 4 > 0) ellipse.a1 = any(-7, 7);
        if (i % 4 > 0) ellipse.a2 = any(-7, 7);
        std::vector<P> shaping;
        for (int k = 0; k < 6; ++k) shaping.push_back({any(0, 50), any(0, 50)});
        const Spline spline{.pts = Points(shaping)};
        for (const Geom& geom : {Geom(ellipse), Geom(spline)}) {
            SCOPED_TRACE(i);
            BBox drawn;
            for (const auto& line : drawing.draw(entity_of(geom), 1e-4).lines)
                drawn.add(BBox::around(line.a, line.b));
            // The chords may miss the curve by 1e-4, which is well below the 1e-3 that
            // `expect_near` permits.
            expect_near(tess::extents(entity_of(geom), drawing.styles()), drawn);
        }
        // Selection windows and clicks use this bounding box to find an ellipse.
        expect_near(drawing.bounds(entity_of(ellipse)),
                    tess::extents(entity_of(ellipse), drawing.styles()));
    }
}

TEST(Tessellation, FillsWidePolylinesSegmentBySegment) {
    Drawing drawing;
    Entity wide = entity_of(Pline{{{0, 0}, {10, 0}, {10, 5}}, {}, false});
    // A width of zero or less counts as no width, so both segments come out as plain lines.
    for (const double width : {0.0, -2.0}) {
        wide.props.set_number("constantWidth", width);
        EXPECT_EQ(drawing.draw(wide).lines.size(), 2u);
    }
    wide.props.set_number("constantWidth", 2);
    const Drawn drawn = drawing.draw(wide);
    EXPECT_TRUE(drawn.lines.empty());
    // Each of the two segments takes two triangles. The first corner lies half the width, 1 unit,
    // to the left of the start.
    ASSERT_EQ(drawn.triangles.size(), 4u);
    EXPECT_EQ(drawn.triangles[0].corners[0], (P{0, 1}));
    // The box is that of the vertices, widened by half the width on each side. At the two ends it
    // reaches beyond the fill.
    EXPECT_EQ(drawing.bounds(wide), (BBox{{-1, -1}, {11, 6}}));
}

TEST(Tessellation, WidePolylinesHaveWholeCorners) {
    // A bulge is the tangent of a quarter of the arc's angle, so 90 degrees give tan(22.5
    // degrees), about 0.414.
    const double bulge = std::tan(pi / 8);  // a quarter of a circle
    const struct {
        Pline line;
        P inside, outside;  // points close to a corner: inside and outside the wide line
        // Expected sum of the triangle areas, or 0 where it isn't checked. For the closed square
        // of side 10 it is 12 * 12 - 8 * 8 = 80.
        double area;
    } cases[]{
        {{{{0, 0}, {10, 0}, {10, 10}}, {}, false}, {10.9, -0.9}, {11.1, 0}, 40},
        {{{{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {}, true}, {-0.9, -0.9}, {-1.1, -1.1}, 80},
        // A frame that is not marked as closed, but ends where it begins.
        {{{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}}, {}, false}, {-0.9, -0.9}, {-1.1, 0}, 80},
        // The same vertex occurs twice, so the segment between both has no direction.
        {{{{0, 0}, {10, 0}, {10, 0}, {10, 10}}, {}, false}, {10.9, -0.9}, {11.1, 0}, 40},
        // A sharp corner is cut off.
        {{{{0, 0}, {10, 0}, {0, 1}}, {}, false}, {10, 0.5}, {11.5, 0}, 0},
        // The last segment is so short that the inner sides of the corner don't meet.
        {{{{0, 0}, {10, 0}, {10, 0.5}}, {}, false}, {10.9, -0.9}, {11.1, 0}, 0},
        // An arc that continues a line smoothly has no corner. Any other arc has one.
        {{{{0, 0}, {10, 0}, {15, 5}, {15, 10}}, {0, bulge}, false}, {15.9, 5}, {16.1, 5}, 0},
        {{{{0, 0}, {10, 0}, {5, 5}}, {0, bulge}, false}, {10.9, -0.9}, {11.1, 0}, 0},
    };
    Drawing drawing;
    for (const auto& [line, inside, outside, area] : cases) {
        SCOPED_TRACE(&line - &cases[0].line);
        Entity wide = entity_of(line);
        wide.props.set_number("constantWidth", 2);
        EXPECT_EQ(drawing.distance(wide, inside), 0);
        EXPECT_GT(drawing.distance(wide, outside), 0.01);
        EXPECT_TRUE(drawing.bounds(wide).contains(inside));
        // An overlap is counted twice and a gap not at all, so either one shifts the sum. The
        // absolute value is needed because the sign depends on the direction in which a triangle
        // turns.
        double filled = 0;
        for (const auto& [corners, color, style] : drawing.draw(wide).triangles)
            filled += std::abs(cross(corners[1] - corners[0], corners[2] - corners[0])) / 2;
        if (area > 0) EXPECT_NEAR(filled, area, 1e-9) << "translucent ones would show overlaps";
    }
}

TEST(Tessellation, BadNumbersEnd) {
    Drawing drawing;
    const double inf = std::numeric_limits<double>::infinity(), nan = std::nan("");
    // 1e300 is finite, but its square overflows to infinity.
    for (const double bad : {inf, -inf, nan, 1e300, -1.0, 0.0}) {
        const Geom geoms[] = {Circle{{bad, 0}, bad},
                              Arc{{0, 0}, 1, bad, 0},
                              Pline{{{0, 0}, {bad, 1}}, {bad}, true},
                              Ellipse{{0, 0}, bad, 1, bad, bad, 1},
                              Spline{{{0, 0}, {bad, 1}, {2, 2}}, 3, {bad, bad}, {bad}},
                              Donut{{0, 0}, bad, bad},
                              reference("none", {bad, bad}, bad)};
        for (const Geom& geom : geoms) {
            // The bad number is the tolerance as well, so the limit on the number of lines must
            // hold without a usable tolerance.
            EXPECT_LE(drawing.draw(entity_of(geom), bad).lines.size(), 2048u);
            // The box itself is not checked. The call only has to return.
            drawing.bounds(entity_of(geom));
        }
    }
}

TEST(LineStyle, ComesFromTheLayerOrTheReference) {
    Document document;
    Layer layer;
    layer.name = "Walls";
    layer.linetype = "Dashed";
    layer.lineweight = 100;
    layer.color = Color::aci(7);
    document.layers.push_back(layer);
    // The index is taken from the size, so it holds however many layers a new document starts
    // with.
    const std::uint32_t walls = static_cast<std::uint32_t>(document.layers.size() - 1);

    Entity entity = entity_of(Line{{0, 0}, {1, 0}});
    const auto style = [&](std::uint32_t on, bool inside) {
        entity.layer = on;
        return tess::resolve_line_style(entity, document.layers, inside);
    };
    EXPECT_EQ(style(walls, false), (LineStyle{1, 100, 1, 8, 1}));
    EXPECT_EQ(style(walls, true), (LineStyle{1, 100, 1, 8, 1}));
    EXPECT_EQ(style(0, true), (LineStyle{1, -2, 255, 255, 2})) << "all from the reference";
    EXPECT_EQ(style(999, false), (LineStyle{1, -3, 0, 4, 0}));

    entity.color = Color::by_block();
    entity.lt = linetype::by_block;
    entity.lw = lineweight::by_block;
    EXPECT_EQ(style(walls, false), (LineStyle{1, -3, 0, 4, 1})) << "black on paper, as the layer";
    EXPECT_EQ(style(walls, true), (LineStyle{1, -2, 255, 255, 2}));

    // The expected widths fit 4 per 50 units of weight without the fraction: 211 * 4 / 50 = 16.88
    // gives 16. They don't go below 4, and 9999 stops at 254.
    for (const auto& [weight, width] :
         {std::pair{0, 4}, {25, 4}, {50, 4}, {211, 16}, {9999, 254}}) {
        entity.lw = static_cast<std::int16_t>(weight);
        EXPECT_EQ(style(0, false).width, width) << weight;
    }
    // 50 percent leaves 127.5 of 255, rounded to 128. 90 is still accepted but 91 is not, so there
    // the layer's 20 percent gives 255 * 0.8 = 204.
    for (const auto& [percent, alpha] : {std::pair{0, 255}, {50, 128}, {90, 25}, {91, 204}}) {
        // The transparency of the layer counts if that of the object is invalid.
        document.layers[0].kept.set_number("transparency", 20);
        entity.props.set_number("objectTransparency", percent);
        EXPECT_EQ(tess::transparency_alpha(entity, document.layers[0]), alpha) << percent;
    }
}

}  // namespace
}  // namespace quv
