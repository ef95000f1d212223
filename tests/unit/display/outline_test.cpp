/*
 * Compares the outlines and text sizes that the tessellator computes with values worked out by
 * hand. Each test builds an entity, often inside a drawing that supplies blocks, settings and text
 * styles, and passes it on together with the styles of that drawing. The result is reduced to a
 * single number, such as a polygon's area or a label's middle. The settings must be in place
 * before styles() is called, because the font and the annotation scale are expected to come from
 * there.
 */
#include <gtest/gtest.h>

#include "base/fonts/fonts.h"
#include "base/json.h"

#include "drawn.h"
#include "model/geometry/geom.h"

namespace quv {
namespace {

TEST(ClosedOutline, IsTheAreaThatAnObjectBounds) {
    Drawing drawing;
    drawing.put_block("B", {entity_of(Circle{{}, 1})});
    Hatch hatch;
    hatch.loops = {{{0, 0}, {1, 0}, {1, 1}}};
    Entity wide = entity_of(Pline{{{0, 0}, {10, 0}, {10, 10}, {0, 10}}, {}, true});
    // The expected area is 100, that of the bare 10 by 10 square. So the outline follows the
    // middle of the wide line and not its outer edge.
    wide.props.set_number("constantWidth", 2);
    Entity annotative = entity_of(Text{{0, 0}, 2.5, 0, "i", 0, {}, TextAlign::Right});
    annotative.set_anno_scales(std::vector{0.01});
    // A text 2.5 high on paper is 2.5 / 0.01 = 250 high in the model at this scale. The expected
    // area is therefore 250 times the width, and the width counts as at least 75.
    drawing.document.settings.set_number("annoScale", 0.01);

    const struct {
        Entity entity;
        double area;  // 0 means that the object has no closed outline
    } cases[] = {
        {entity_of(Circle{{5e6, 5e6}, 0.3}), pi * 0.09},
        {entity_of(Donut{{3, 4}, 5, 10}), pi * 100},
        {entity_of(Ellipse{{3, 4}, 10, 1, 1, {}, {}}), pi * 10},
        {entity_of(Ellipse{{3, 4}, 10, 1, 1, 0, 3}), 0},
        {wide, 100},
        {entity_of(Pline{{{0, 0}, {10, 0}}, {1, 1}, true}), pi * 25},
        {entity_of(Pline{{{0, 0}, {10, 0}, {0, 0}}, {1, 1}, false}), pi * 25},
        {entity_of(Pline{{{0, 0}, {10, 0}, {10, 10}, {0, 0}}, {}, false}), 50},
        // This polyline ends where it begins, except for a rounding error.
        {entity_of(Pline{{{2e7, 0}, {2e7 + 10, 0}, {2e7 + 10, 10}, {2e7 + 1e-8, 0}}, {}, false}),
         50},
        {entity_of(Pline{{{0, 0}, {10, 0}, {0, 0}}, {}, false}), 0},
        {entity_of(Pline{{{0, 0}, {10, 0}, {10, 10}}, {}, false}), 0},
        {annotative, 250 * std::max(75.0, fonts::line_width(fonts::default_family, "i", 250))},
        {entity_of(Arc{{}, 1, 0, 0}), 0},
        {entity_of(Spline{{{0, 0}, {9, 0}, {9, 9}, {0, 0}}}), 0.15 * 81},
        {entity_of(Spline{{{0, 0}, {9, 0}, {9, 9}, {0, 9}}}), 0},
        {entity_of(Solid{{{0, 0}, {1, 0}, {1, 1}}}), 0},
        {entity_of(Wipeout{{{0, 0}, {1, 0}, {1, 1}}}), 0},
        {entity_of(Shared<Hatch>(hatch)), 0},
        {entity_of(reference("B")), 0},
    };
    for (const auto& [entity, area] : cases) {
        const auto outline = tess::closed_outline(entity, drawing.styles());
        const double found = outline ? std::abs(geom::polygon_area_signed(*outline)) : 0;
        // The tolerance grows with the area, because curves become polygons that are slightly
        // smaller. For an expected 0 it is 0 too, so an open object must yield no area whatsoever.
        EXPECT_NEAR(found, area, area * 5e-4) << record_text(entity.geom);
    }
}

/// Tests two places where the program must know the real width of a text: the area that a hatch
/// leaves free around the text, and the middle of a dimension's text.
TEST(TextInAnotherFont, TakesTheRoomThatItNeeds) {
    const std::string wide = "DejaVu Sans Mono";
    const double width = fonts::line_width(wide, "ill", 10);
    // If the font were missing and replaced by the default one, both widths would be alike and the
    // checks below would prove nothing.
    ASSERT_GT(width, 1.5 * fonts::line_width(fonts::default_family, "ill", 10));
    Drawing drawing;
    drawing.document.settings.set("textStyles", Json{{"Wide", {{"font", wide}}}});
    drawing.document.settings.set_text("textStyle", "Wide");

    const auto room = tess::closed_outline(entity_of(Text{{}, 10, 0, "ill"}), drawing.styles());
    ASSERT_TRUE(room);
    EXPECT_NEAR(std::abs(geom::polygon_area_signed(*room)), 10 * width, 1e-6);

    Dim dim;
    dim.b = {100, 0};
    dim.loc = {0, 50};
    dim.over = "ill";
    dim.text_h = 10;
    const Entity dimension = entity_of(Shared<Dim>(dim));
    std::vector<TextLabel> labels;
    tess::collect_labels(dimension, drawing.styles(), 0, labels);
    EXPECT_NEAR(labels.at(0).p.x + width / 2, 50, 1e-6);
    // Fifty letters are wider than the 100 units between the measured points, so the text alone
    // determines the width of the box.
    dim.over = std::string(50, 'i');
    const BBox box = drawing.bounds(entity_of(Shared<Dim>(dim)));
    EXPECT_NEAR(box.width(), fonts::line_width(wide, *dim.over, 10), 1e-6);
}

TEST(Outlines, AreAsFineInEnlargedBlocks) {
    Drawing drawing;
    drawing.put_block("column", {entity_of(Circle{{}, 0.001})});
    const auto outlines =
        tess::outlines(entity_of(reference("column", {5, 5}, 200)), drawing.styles(), 1e-4);
    ASSERT_EQ(outlines.size(), 1u);
    // The radius is 0.001 * 200 = 0.2, which gives the area pi * 0.04. If the tolerance of 1e-4
    // were applied before enlarging, the small circle would get only about seven sides and miss
    // the area by more than a tenth.
    EXPECT_NEAR(geom::polygon_area_signed(outlines[0].points), pi * 0.04, 1e-4);
}

}  // namespace
}  // namespace quv
