/*
 * Compares the CSV listing of a whole drawing with one expected string. A table of shapes feeds
 * both sides: each shape becomes a model entity, and its row joins the expected text in the same
 * order. A last entity, placed on a layout, covers the columns that the shapes leave at their
 * defaults. A size that a shape lacks stays an empty column.
 */
#include "formats/csv/object_list.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv::csv {
namespace {

TEST(ObjectList, ListsEveryObjectWithItsProperties) {
    Document document;
    // The name needs two kinds of care in its cell: quotes are doubled, and an apostrophe goes
    // before the leading minus.
    document.layers.push_back({.name = "-\"A\"", .frozen = true});
    const auto pline = [](std::vector<double> bulges, bool closed) {
        return Pline{{P{0, 0}, P{2, 0}, P{2, 3}, P{0, 3}}, bulges, closed};
    };
    Insert insert;
    insert.name = "Door";
    Hatch hatch;  // a triangle with an area of 3
    hatch.loops = {{P{0, 0}, P{2, 0}, P{0, 3}}};
    struct Case {
        Geom geom;
        std::string type, block, sizes;
    };
    // Sizes are length, radius and area. The bulge of 1 turns a side of 3 into a half circle: the
    // length is 10 - 3 + 1.5π = 11.71, the area 6 + 1.125π = 9.53. An open outline has no area,
    // unless it ends on its first point.
    const Case cases[] = {
        {Line{{0, 0}, {3, 4}}, "Line", "", "5,,"},
        {Circle{{0, 0}, 5}, "Circle", "", "31.415926536,5,78.53981634"},
        {Arc{{0, 0}, 1, 1, 1}, "Arc", "", "6.283185307,1,"},
        {pline({}, true), "Polyline", "", "10,,6"},
        {pline({0, 1}, true), "Polyline", "", "11.71238898,,9.534291735"},
        {pline({}, false), "Polyline", "", "7,,"},
        {Pline{{P{0, 0}, P{3, 0}, P{0, 4}, P{0, 0}}}, "Polyline", "", "12,,6"},
        {Ellipse{.rx = 1, .ry = 1}, "Ellipse", "", "6.283185307,,3.1415926536"},
        {Ellipse{.rx = 1, .ry = 1, .a1 = 0, .a2 = pi}, "Ellipse", "", "3.141592654,,"},
        {Spline{.pts = {{0, 0}, {4, 0}}, .degree = 1, .knots = {0, 0, 1, 1}}, "Spline", "", "4,,"},
        {Spline{.pts = {{0, 0}, {3, 0}, {3, 4}, {0, 0}}, .degree = 1}, "Spline", "", "12,,6"},
        {Shared(hatch), "Hatch", "", ",,3"},
        {Solid{{{0, 0}, {2, 0}, {0, 3}, {2, 3}}}, "Solid", "", ",,6"},
        {Text{.mw = 10}, "Multiline text", "", ",,"},
        {insert, "Block reference", "Door", ",,"},
    };
    std::string expected =
        "Space,ID,Type,Layer,Color,Linetype,Linetype scale,Lineweight,Block,Length,Radius,Area,"
        "Visible\r\n";
    for (const Case& c : cases) {
        Entity entity;
        entity.id = 7;
        entity.geom = c.geom;
        document.push_entity(entity);
        expected += message(
            "\"Model\",7,\"{}\",\"0\",\"ByLayer\",\"ByLayer\",1,\"ByLayer\",\"{}\","
            "{},true\r\n",
            c.type, c.block, c.sizes);
    }
    // No id is set, so the row says 0. The weight 25 is written as 0.25 mm, and the frozen layer
    // makes the object invisible.
    Entity styled;
    styled.geom = Point{};
    styled.layer = 2;
    styled.color = Color::rgb(255, 128, 0);
    styled.lt = 3;
    styled.lw = 25;
    styled.props.set("linetypeScale", 0.5);
    Layout layout;
    layout.name = "Sheet";
    layout.entities.append(styled);
    document.layouts = {layout};
    expected +=
        "\"Sheet\",0,\"Point\",\"'-\"\"A\"\"\",\"Rgb(255, 128, 0)\",\"Dashed\",0.5,\"0.25 mm\","
        "\"\",,,,false\r\n";
    EXPECT_EQ(object_list(document), expected);
}

}  // namespace
}  // namespace quv::csv
