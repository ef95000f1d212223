/*
 * Builds lines, dimensions, rooms and hatches near the origin, moves them to several places, and
 * compares the lengths, angles and areas measured there with fixed numbers. The values are chosen
 * so that many lie halfway between two shown numbers, where the smallest rounding error would
 * change the text. Lines and rooms are also shifted back, to show that errors from the far place
 * do not remain visible.
 */
#include <gtest/gtest.h>

#include <random>

#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "drawn.h"
#include "model/geometry/geom.h"

// Checks that measures are the same at the origin, in a rotated drawing, and in the large
// coordinates of a map, up to the last digit that is shown.
namespace quv {
namespace {

const Affine places[] = {
    {},
    Affine::rotate({}, 0.7),
    Affine::move({32'450'000, 5'400'000}),
    Affine::move({32'450'000, 5'400'000}) * Affine::rotate({3, 4}, 30 * pi / 180),
};

template <class Shape>
Entity placed(const Affine& there, Shape shape) {
    // Creates the entity at the origin and only then transforms it, so its coordinates carry the
    // rounding errors of a real move.
    Entity entity = entity_of(std::move(shape));
    geom::transform_entity(entity, there);
    return entity;
}

std::string number_of(const Affine& there, const Dim& dim, const DimStyle& style) {
    return *tess::dimension_graphics(*placed(there, Shared<Dim>(dim)).dim(), style).text;
}

Dim between(P a, P b) { return {.kind = DimKind::Aligned, .a = a, .b = b, .loc = a}; }

TEST(Measures, AreTheSameWhereverTheyAreTaken) {
    const struct {
        const char* unit;
        UnitFormat::Style format;
        double length;
        const char* number;
    } cases[] = {
        {"m", UnitFormat::Style::Decimal, 0.365, "0.37"},
        {"m", UnitFormat::Style::Decimal, 12.005, "12.01"},
        {"mm", UnitFormat::Style::Decimal, 14.142135, "14.14"},
        {"in", UnitFormat::Style::Architectural, 14.15625, "1'-2 3/16\""},
        {"in", UnitFormat::Style::Engineering, 0.125, "0.13\""},
        {"ft", UnitFormat::Style::Architectural, 5.0 / 32 / 12, "3/16\""},
        {"ft", UnitFormat::Style::Architectural, 3 + 7.03125 / 12, "3'-7 1/16\""},
        {"ft", UnitFormat::Style::Engineering, 0.125 / 12, "0.13\""},
    };
    for (const auto& c : cases) {
        DimStyle style;
        style.precision = 2;
        style.units = {.unit = c.unit, .format = c.format};
        for (const Affine& there : places) {
            SCOPED_TRACE(testing::Message() << c.length << " " << c.unit << " at " << there.tx);
            // A slanted line takes its length from both coordinates, so the errors of both enter
            // the result.
            const P end = at_angle(0.3) * c.length;
            EXPECT_EQ(number_of(there, between({}, end), style), c.number);
            Entity line = placed(there, Line{{}, end});
            EXPECT_EQ(units::format_length(style.units, *geom::line_length(line), 2), c.number);
            // Undoes the shift but not the rotation, which does not matter for a length.
            geom::transform_entity(line, Affine::move({-there.tx, -there.ty}));
            EXPECT_EQ(units::format_length(style.units, *geom::line_length(line), 2), c.number)
                << "and back";
        }
    }
}

TEST(Measures, OfAnglesAreSettledInDegrees) {
    // 22.5 degrees is a half that must round up to 23, although the angle is the difference of two
    // values in radians and may come out slightly smaller.
    const Dim corner{.kind = DimKind::Angular, .r = 3, .a1 = 0.2, .a2 = 0.2 + 22.5 * pi / 180};
    for (const Affine& there : places) EXPECT_EQ(number_of(there, corner, {}), "23°");
}

/// Measures a thousand random rooms. Each room must have the same measures in several places. Its
/// sides are whole millimetres long.
TEST(Measures, OfEqualRoomsAreEqual) {
    std::mt19937 random(7);
    std::uniform_int_distribution<int> side(100, 20'000);
    for (int i = 0; i < 1000; ++i) {
        const int wide = side(random), high = side(random);
        const double w = wide / 1e3, h = high / 1e3;
        const std::vector<P> corners{{0, 0}, {w, 0}, {w, h}, {0, h}};
        // Multiplies whole millimetres first, so the only rounding is in the division that yields
        // square metres.
        const double area = static_cast<double>(std::int64_t{wide} * high) / 1e6;
        for (const Affine& there : places) {
            SCOPED_TRACE(testing::Message() << w << " x " << h << " at " << there.tx);
            Entity room = placed(there, Pline{corners, {}, true});
            const auto measures = geom::area_perimeter(room.geom);
            EXPECT_NEAR(measures->first, area, 5e-6);
            // The perimeter must match exactly. Near 32 million neighbouring coordinates are about
            // 4e-9 apart, so a bare sum of the measured sides would often miss it.
            EXPECT_EQ(measures->second, 2 * (wide + high) / 1e3);
            geom::transform_entity(room, Affine::move({-there.tx, -there.ty}));
            // After the way back the area only has to agree in the two decimals shown, while the
            // perimeter must stay identical.
            EXPECT_EQ(format_fixed_decimals(geom::area_perimeter(room.geom)->first, 2),
                      format_fixed_decimals(measures->first, 2))
                << "and back";
            EXPECT_EQ(geom::area_perimeter(room.geom)->second, measures->second) << "and back";
            Hatch floor;
            floor.loops = {corners};
            const Entity hatch = placed(there, Shared<Hatch>(floor));
            // A floor hatch and the polyline around the same room must give exactly the same area,
            // not just a similar one.
            EXPECT_EQ(hatch::net_area(hatch.hatch()->loops), measures->first);
        }
    }
}

}  // namespace
}  // namespace quv
