/*
 * Draws the same rows of dimensions in several directions, scales, units and placements, and
 * checks the boxes of their numbers. Each case first sets the style, then types the dimension
 * commands, and may finally turn the drawing or put it into a block. The labels are then collected
 * in drawing order, and the first ones are matched by index with the gaps between the walls.
 * Commands that add dimensions must therefore keep their order.
 */
#include <gtest/gtest.h>

#include <array>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/scene/scene.h"
#include "display/tess/parts.h"
#include "model/units.h"
#include "typing.h"

// Checks that the numbers of neighbouring dimensions don't overlap when they are printed.
namespace quv {
namespace {

/// Where the walls stand along the front of a house with partitions and a niche.
constexpr std::array<double, 7> walls{0, 3.65, 80, 81.75, 84, 176.35, 180};

struct Number {
    std::string text;
    std::array<P, 4> box;
};

// Collects the labels from the entities themselves, including those inside block references, and
// keeps their order. The checks by index rely on it.
std::vector<Number> numbers_of(const Typing& t) {
    const Space& space = t.app.space();
    const StyleContext& styles = space.scene.styles(space.doc, t.app.toggles);
    std::vector<TextLabel> labels;
    space.doc.entities.for_each([&](EntityIndex, const Entity& entity) {
        tess::collect_labels(entity, styles, 0, labels);
    });
    std::vector<Number> numbers;
    for (const TextLabel& label : labels) {
        numbers.push_back(
            {label.text.str(), text::rotated_box(label.font, label.p, label.height, label.rotation,
                                                 label.text, label.align)});
    }
    return numbers;
}

// Two boxes are apart as soon as either one separates them. Both directions are needed, since
// turned boxes can be apart although the first call finds nothing.
bool meet(const Number& one, const Number& other) {
    return !tess::separates(one.box, other.box) && !tess::separates(other.box, one.box);
}

TEST(DimensionRows, HaveEachNumberBetweenItsLinesAndClearOfAllOthers) {
    using Lines = std::initializer_list<std::string_view>;
    using Format = UnitFormat::Style;
    const P right{1, 0}, up{0, 1};
    struct Case {
        std::string_view name;
        P along, outwards;
        double scale = 1;
        Lines then;
        Affine placed;
        UnitFormat units;
        std::optional<DimStyle::Tolerance> tolerance;
    };
    const UnitFormat feet{.unit = "in", .format = Format::Architectural};
    const Lines turn{"RO", "ALL", "0,0", "30"};
    const Lines block{"B",   "Front", "0,0", "ALL", "SC",  "ALL",
                      "0,0", "2",     "RO",  "ALL", "0,0", "120"};
    // These transforms repeat what the typed commands do, 30 degrees for the turn, and twice the
    // size and 120 degrees for the block. They must change together, or the walls are looked for
    // in the wrong place.
    const Affine turned = Affine::rotate({}, pi / 6);
    const Affine in_block = Affine::rotate({}, pi * 2 / 3) * Affine::scale({}, 2);
    const Case cases[]{
        {"below", right, up * -1},
        {"above", right, up},
        {"left", up, right * -1},
        {"right", up, right},
        {"to the left", right * -1, up},
        {"turned", right, up * -1, 1, turn, turned},
        {"in a block", right, up, 1, block, in_block},
        {"ten times as large", right, up * -1, 10},
        {"feet and inches", right, up * -1, 1, {}, {}, feet},
        {"tolerances", right, up * -1, 1, {}, {}, {}, DimStyle::Tolerance{0.1, 0.1}},
        {"two tolerances", up, right, 1, {}, {}, {}, DimStyle::Tolerance{0.15, 0.05}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        Typing t;
        t.app.edit("Style", [&](EditContext& edit) {
            edit.set_setting("dimScale", c.scale);
            edit.set_setting("units", c.units.to_json());
            edit.set_setting("tolEnabled", c.tolerance.has_value());
            if (!c.tolerance) return;
            edit.set_setting("tolUpper", c.tolerance->upper);
            edit.set_setting("tolLower", c.tolerance->lower);
        });
        // Gives a position as typed text: `way` runs along the front and `out` away from it, both
        // multiplied by the scale of the case.
        const auto point = [&](double way, double out) {
            const P at = (c.along * way + c.outwards * out) * c.scale;
            return message("{},{}", format_readable(at.x), format_readable(at.y));
        };
        const auto dimension = [&](double from, double to, double wall, double out) {
            t.type({"DLI", point(from, wall), point(to, wall), point(from, out)});
        };
        dimension(walls[0], walls[1], 0, 10);
        t.type({"DCO"});
        // DCO goes on from the end of the dimension before it, so the first two walls are left
        // out. Together this makes one dimension for each of the six gaps.
        for (const double wall : std::span(walls).subspan(2)) t.type({point(wall, 0)});
        t.type({""});
        dimension(walls.front(), walls.back(), 0, 17.5);
        // Adds the dimension of a thin partition beside the number of a long dimension. If numbers
        // have tolerances, there is no room for both.
        if (!c.tolerance) dimension(41, 42.75, 0, 17.5);
        const double back = -80;
        dimension(walls[0], walls[1], back, back - 10);
        t.type({"DBA"});
        // DBA measures each of these from the first wall, so the dimensions lie over one another
        // in rows.
        for (const double wall : {5.5, 9.0, 80.0, 180.0}) t.type({point(wall, back)});
        t.type({""});
        t.type(c.then);

        const std::vector<Number> numbers = numbers_of(t);
        // Six gaps, the total, the partition, and five dimensions at the back make 13. The
        // partition is missing if there are tolerances.
        ASSERT_EQ(numbers.size(), c.tolerance ? 12u : 13u);
        for (std::size_t i = 0; i + 1 < walls.size(); ++i) {
            const P from = c.placed(c.along * (walls[i] * c.scale));
            const P way = c.placed(c.along * (walls[i + 1] * c.scale)) - from;
            for (const P corner : numbers[i].box) {
                // The share is 0 at one wall and 1 at the next. In the gap from 80 to 81.75, a
                // corner at 81 has 1 / 1.75, about 0.57. A corner right on a wall fails.
                const double share = dot(corner - from, way) / dot(way, way);
                EXPECT_TRUE(share > 0 && share < 1) << numbers[i].text << " at " << share;
            }
        }
        for (std::size_t i = 0; i < numbers.size(); ++i) {
            for (std::size_t j = 0; j < i; ++j)
                EXPECT_FALSE(meet(numbers[i], numbers[j]))
                    << numbers[i].text << " and " << numbers[j].text;
        }
    }
}

}  // namespace
}  // namespace quv
