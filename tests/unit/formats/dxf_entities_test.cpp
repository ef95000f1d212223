/*
 * Reads small DXF files, mostly with a single object, and checks the entities, texts, hatches,
 * dimensions and styles that result. The cases are written as group codes with their values,
 * separated by slashes, and `entities_file` and `section` turn them into a file. `read_one` serves
 * tests of one object, while tests that need layers, blocks or styles put the sections together
 * themselves. The dimension tests build on `StyledDimension`, `own_style` and
 * `dimension_of_style`, because a dimension depends on its style, its block and its own values
 * together.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "base/json.h"
#include "base/numbers.h"
#include "display/hatch/hatch.h"
#include "dxf_text.h"
#include "model/geometry/geom.h"
#include "model/styles/dim_style.h"
#include "model/styles/style_records.h"

namespace quv::io_dxf {
namespace {

/// Reads a DXF file with one object and returns this object. If the file doesn't give exactly one
/// object, returns an entity of the kind `Other`.
Entity read_one(std::string_view groups) {
    const Result<Document> drawing = read_dxf(entities_file(groups));
    // `ASSERT_TRUE` can't be used in a function that returns a value. So a failed read is reported
    // here and a default entity is returned, on which the caller's own checks then fail.
    EXPECT_TRUE(drawing) << groups;
    if (!drawing || drawing->entities.size() != 1) return {};
    return *drawing->entities.at(0);
}

struct GeometryCase {
    // Group codes and values as in a DXF file, with ` / ` between the pairs.
    const char* groups;
    Geom expected;
};

// A solid hatch with one loop. The other members keep their defaults, so the reader must leave
// them at these as well.
Hatch hatch_of(std::vector<P> loop) {
    Hatch hatch;
    hatch.loops = {std::move(loop)};
    hatch.htype = HatchType::Solid;
    hatch.pattern = "SOLID";
    return hatch;
}

TEST(DxfEntities, GiveTheGeometryOfTheirGroups) {
    // The first of two equal groups counts, and a number that can't be read becomes 0. The normal
    // `230 -1` mirrors x, so a circle at 1 lands at -1 and an ellipse from 1 to 2 runs from -2 to
    // -1. A radius of -2 puts each point on the opposite side, which turns 0 to 180 degrees into
    // pi to 2 * pi. The knots 0 to 2 of the spline are scaled to 0 to 1. The counts 900000000 and
    // 9 are larger than the number of vertices that follow, and the reader must cope with that.
    const GeometryCase cases[] = {
        {"0 LINE / 10 1 / 20 2 / 11 3 / 21 4 / 10 9", Line{{1, 2}, {3, 4}}},
        {"0 LINE / 10 1,5 / 20 abc / 11 inf / 230 -1", Line{}},
        {"0 CIRCLE / 10 1 / 20 2 / 40 3 / 230 -1", Circle{{-1, 2}, 3}},
        {"0 CIRCLE / 40 -1", Circle{{}, 1}},
        {"0 ARC / 40 -2 / 50 0 / 51 180", Arc{{}, 2, pi, 2 * pi}},
        {"0 SOLID / 10 0 / 20 0 / 11 1 / 21 0 / 12 0 / 22 1",
         Solid{{{0, 0}, {1, 0}, {0, 1}, {0, 0}}}},
        {"0 ELLIPSE / 10 1 / 11 2 / 40 0.5 / 41 1 / 42 7.283185307179586",
         Ellipse{{1, 0}, 2, 1, 0, {}, {}}},
        {"0 ELLIPSE / 11 2 / 40 0.5 / 41 1 / 42 2 / 230 -1", Ellipse{{}, 2, 1, 0, -2.0, -1.0}},
        // The control points of a fitted curve (flag 16) must not become vertices of the polyline.
        {"0 POLYLINE / 70 5 / 0 VERTEX / 10 1 / 42 0.5 / 0 VERTEX / 10 2 / 70 16 / 0 VERTEX / 10 3 "
         "/ "
         "0 SEQEND",
         Pline{{{1, 0}, {3, 0}}, {0.5, 0.0}, true}},
        {"0 LWPOLYLINE / 90 900000000 / 42 7 / 10 1 / 20 2 / 42 1 / 10 3 / 20 4",
         Pline{{{1, 2}, {3, 4}}, {1.0, 0.0}, false}},
        {"0 LWPOLYLINE / 10 1 / 20 2 / 10 3 / 20 4 / 70 1", Pline{{{1, 2}, {3, 4}}, {}, true}},
        {"0 SPLINE / 71 2 / 40 0 / 40 0 / 40 0 / 40 2 / 40 2 / 40 2 / 10 0 / 20 0 / 10 1 / 20 1 / "
         "10 2 / "
         "20 0 / 210 0 / 220 0 / 230 0",
         Spline{{{0, 0}, {1, 1}, {2, 0}}, 2, {0.0, 0.0, 0.0, 1.0, 1.0, 1.0}, {}}},
        {"0 LEADER / 10 0 / 20 0 / 10 5 / 20 5", Leader{{{0, 0}, {5, 5}}, {}, 2.5}},
        {"0 HATCH / 92 2 / 93 9 / 10 0 / 20 0 / 10 1 / 20 0 / 10 1 / 20 1 / 2 solid",
         Shared<Hatch>(hatch_of({{0, 0}, {1, 0}, {1, 1}}))},
        {"0 HATCH / 92 1 / 93 3 / 72 1 / 10 0 / 20 0 / 11 1 / 21 0 / 72 1 / 10 1 / 20 0 / 72 1 / "
         "10 1 / "
         "20 1 / 97 0",
         Shared<Hatch>(hatch_of({{0, 0}, {1, 0}, {1, 1}}))},
    };
    for (const GeometryCase& c : cases) {
        EXPECT_EQ(record_text(read_one(c.groups).geom), record_text(c.expected)) << c.groups;
    }
}

TEST(DxfEntities, TakeTheirCommonProperties) {
    // The true color 420 wins over the color number 62, and the lineweight 300 is limited to 211.
    // After `101 Embedded Object` the groups belong to something else, so neither the color 3 nor
    // a third vertex at (7, 7) may arrive.
    const Entity entity = read_one(
        "0 LWPOLYLINE / 8 Walls / 6 dashed / 62 1 / 420 255 / 370 300 / 48 0.5 / 60 1 / 43 0.25 / "
        "10 0 / "
        "20 0 / 10 1 / 20 0 / 101 Embedded Object / 62 3 / 10 7 / 20 7");
    EXPECT_EQ(entity.lt, linetype::index_from_name("Dashed"));
    EXPECT_EQ(entity.color, Color::rgb(0, 0, 255));
    EXPECT_EQ(entity.lw, 211);
    EXPECT_EQ(entity.props.number("linetypeScale"), 0.5);
    EXPECT_EQ(entity.props.number("constantWidth"), 0.25);
    EXPECT_TRUE(entity.props.is_true("dxfInvisible"));
    EXPECT_EQ(entity.as<Pline>()->pts.size(), 2u);
}

/// The patterns of other programs have dashes of other lengths than ours. So a linetype scale from
/// another program is limited to the range from 0.5 to 2.
TEST(DxfEntities, KeepTheirDashesAboutAsLongUnlessWeWroteThem) {
    // 50 and 0.05 are moved to the nearest limit. 0 and -3 are no scales at all and give 1.
    const std::pair<double, double> cases[] = {{50, 2}, {0.05, 0.5}, {1.5, 1.5}, {0, 1}, {-3, 1}};
    for (const auto& [written, read] : cases) {
        const std::string groups = "0 LINE / 6 HIDDEN / 48 " + format_shortest(written);
        EXPECT_EQ(read_one(groups).linetype_scale(), read) << written;
    }
    Document drawing;
    Entity line;
    line.geom = Line{{}, {1, 0}};
    line.props.set_number("linetypeScale", 50);
    drawing.entities.append(line);
    // The reader must recognize a file of this program, because only then does the scale of 50
    // survive.
    const auto ours = read_dxf(write_dxf_r12(drawing));
    ASSERT_TRUE(ours);
    EXPECT_EQ(ours->entities.at(0)->linetype_scale(), 50);
}

TEST(DxfEntities, TakeColor7WithWhiteOrBlackForColor7UnlessTheyCover) {
    const Color white = Color::rgb(255, 255, 255);
    const std::string square = " / 92 2 / 93 3 / 10 0 / 20 0 / 10 1 / 20 0 / 10 1 / 20 1";
    // 16777215 is white and 0 is black. Beside color 7 they mean the changing color 7, except for
    // white on a filled area, which hides what lies below and has to stay white. 16777214 differs
    // from white by one step of blue and is kept as it is.
    const std::pair<std::string, Color> cases[] = {
        {"0 LINE / 62 7 / 420 16777215", Color::aci(7)},
        {"0 LINE / 62 7 / 420 0", Color::aci(7)},
        {"0 SOLID / 62 7 / 420 0", Color::aci(7)},
        {"0 LINE / 420 16777215", white},
        {"0 LINE / 62 7 / 420 16777214", Color::rgb(255, 255, 254)},
        {"0 SOLID / 62 7 / 420 16777215", white},
        {"0 HATCH / 62 7 / 420 16777215 / 2 SOLID" + square, white},
        {"0 HATCH / 62 7 / 420 16777215 / 2 ANSI31" + square, Color::aci(7)},
    };
    for (const auto& [groups, color] : cases) EXPECT_EQ(read_one(groups).color, color) << groups;
}

TEST(DxfEntities, TakeTheirTransparency) {
    const std::string square = " / 92 2 / 93 3 / 10 0 / 20 0 / 10 1 / 20 0 / 10 1 / 20 1";
    const std::string tables =
        section("TABLES", "0 LAYER / 2 Glass / 1001 AcCmTransparency / 1071 33554559");
    const auto drawing = read_dxf(
        tables + entities_file("0 LINE / 440 33554508 / 0 LINE / 440 0 / 0 LINE / 440 16777216 / "
                               "0 HATCH / 8 Glass / 440 33554508 / 2 SOLID" +
                               square));
    ASSERT_TRUE(drawing);
    // The lowest byte is the opacity: 33554508 ends in 76, and 1 - 76 / 255 is about 70 percent.
    // The layer's 33554559 ends in 127, which gives 50. The values 0 and 16777216 carry no
    // opacity, so these lines have no transparency of their own.
    EXPECT_EQ(drawing->entity(0)->object_transparency(), 70);
    EXPECT_FALSE(drawing->entity(1)->object_transparency());
    EXPECT_FALSE(drawing->entity(2)->object_transparency());
    const Entity& hatch = *drawing->entity(3);
    EXPECT_EQ(hatch.hatch()->transp, 70);
    // The hatch carries its 70 percent in `transp`. The explicit 0 keeps the layer's 50 percent
    // from being applied too.
    EXPECT_EQ(hatch.object_transparency(), 0);  // not the transparency of the layer
    EXPECT_EQ(drawing->layer_of(hatch).kept.number("transparency"), 50);
}

TEST(DxfEntities, ShowAGradientInTheMeanOfItsColors) {
    const auto drawing = read_dxf(entities_file(
        "0 HATCH / 2 SOLID / 92 2 / 93 3 / 10 0 / 20 0 / 10 1 / 20 0 / 10 1 / 20 1 / 450 1 / "
        "453 2 / 463 0 / 63 5 / 421 255 / 463 1 / 63 1 / 421 16711680 / 470 LINEAR"));
    ASSERT_TRUE(drawing);
    // The two colors are blue (255) and red (16711680). Their mean is 127.5 in both channels,
    // rounded to 128.
    EXPECT_EQ(drawing->entity(0)->color, Color::rgb(128, 0, 128));
    EXPECT_NE(warnings_of(*drawing).find("gradients"), std::string::npos);
}

struct TextCase {
    const char* groups;
    const char* shown;
    P p;
    TextAlign align = TextAlign::Left;
};

TEST(DxfEntities, PlaceAndCleanTexts) {
    // An MTEXT is placed by its upper edge, so its baseline lies one text height lower: without a
    // usable height, 2.5 is taken and y becomes -2.5. A centered TEXT uses the second point, group
    // 11, but a fitted one keeps the first. `^J` ends a line in an MTEXT and becomes a blank in a
    // TEXT, which has just one line.
    const TextCase cases[] = {
        {"0 TEXT / 40 0 / 1 a", "a", {}},
        {"0 MTEXT / 40 0 / 1 a", "a", {0, -2.5}},
        {"0 TEXT / 10 1 / 1  %%c5\\U+00B0 ", " Ø5°", {1, 0}},
        {"0 TEXT / 10 1 / 11 2 / 72 1 / 1 a", "a", {2, 0}, TextAlign::Center},
        {"0 TEXT / 10 1 / 72 2 / 1 a", "a", {1, 0}, TextAlign::Right},
        {"0 TEXT / 10 1 / 11 2 / 72 5 / 1 fitted", "fitted", {1, 0}},
        {"0 MTEXT / 10 0 / 20 10 / 40 2 / 71 6 / 3 {\\fArial|b0;\\Lab\\l}\\Pc / 1 \\~\\S1^2; "
         "\\{\\\\\\}",
         "ab\nc\u00A01/2 {\\}",
         {0, 8},
         TextAlign::Right},
        {"0 MTEXT / 40 1 / 1 a^Jb^Ic^ d^e", "a\nb\u00A0\u00A0\u00A0 c^d^e", {0, -1}},
        {"0 TEXT / 1 a^Jb^Ic^ d^e^", "a b\u00A0\u00A0\u00A0 c^d^e^", {0, 0}},
        {"0 TEXT / 1 12.5 m%%178 %%1 100%%% 50%%", "12.5 m² %%1 100% 50%%", {0, 0}},
        {"0 TEXT / 1 %%uKITCHEN%%U %%oa", "KITCHEN a", {0, 0}},
        {"0 TEXT / 1 %%k3%%c%%K 5%%%k", "3̶Ø̶ 5%k", {0, 0}},
        {"0 MTEXT / 40 1 / 1 2\\S1#2;\" x\\S3^4;", "2 1/2\" x3/4", {0, -1}},
        {"0 MTEXT / 40 1 / 1 \\pi2,l3;one\\Ntwo\\U+20AC; \\T", "one\ntwo€; ", {0, -1}},
    };
    for (const TextCase& c : cases) {
        const Entity entity = read_one(c.groups);
        const Text* text = entity.as<Text>();
        ASSERT_TRUE(text) << c.groups;
        EXPECT_EQ(text->s.str(), c.shown);
        // A height of 0 in the file must be replaced.
        EXPECT_GT(text->h, 0) << c.groups;
        EXPECT_EQ(text->p, c.p) << c.groups;
        EXPECT_EQ(text->align, c.align) << c.groups;
    }
}

TEST(DxfEntities, ReadFormatCodesAsTheyLook) {
    const struct {
        const char *written, *shown;
        // Height expected after reading. The default equals the group 40 that each case gets
        // below, so a case names a height only if the format codes change it.
        double height = 2.5;
    } cases[] = {
        // These fonts show symbols in place of letters.
        {"\\fGDT|b0|i0;\\ln\\fArial|b0|i0;68 h7", "Ø68 h7"},
        {"4x M6{\\FAmGdt.shx|c0;x}10", "4x M6↧10"},
        {"\\fGDT;nvwx H7 %%p", "Ø⌴⌵↧ H7 ±"},
        {"80 {\\fSymbol|b0|i0;m}m", "80 µm"},
        {"\\fsymbol;abcjvzABCJVZ%%d", "αβχϕϖζΑΒΧϑςΖ°"},
        {"\\fSymbols GDT 2;n", "n"},
        // Stacked texts, some with only an upper or only a lower part.
        {"3,01{\\H0.7x;\\S5^ ;}", "3,01⁵"},
        {"25,35 m{\\H0.7x;\\S2^ ;}", "25,35 m²"},
        {"CO\\S^2; CO\\S^ 12;x", "CO₂ CO₁₂x"},
        {"20\\S+0.1^ ; 20\\S^ -0.1;", "20 +0.1 20 -0.1"},
        {"20\\S+0.1^-0.2; 3\\S1#2;\"", "20 +0.1/-0.2 3 1/2\""},
        {"80 {\\fSymbol|b0|i0|c2;\\U+F06D}m \\U+F06D", "80 µm \uF06D"},
        {"{\\fSymbol;\\U+F0A3 \\U+F0B3 \\U+F0B0}", "≤ ≥ °"},
        // Text that is crossed out.
        {"\\K3.5\\k 3.6", "3̶.̶5̶ 3.6"},
        {"{\\Kü %%c3\\S1#2;}a", "ü̶ Ø̶3̶ 1̶/̶2̶a"},
        // If a text has characters of several heights, it gets the height of most of them. Small
        // tolerances after a number don't count.
        {"{\\H100x;BUREAU}", "BUREAU", 250},
        {"\\H1.4;12\\~34", "12\u00A034", 1.4},
        {"{\\H2x;ROOM}\\P12.50 m", "ROOM\n12.50 m"},
        {"5{\\H0.5x;\\S+0.01^-0.01;}", "5 +0.01/-0.01"},
        {"40{\\H0.5x;%%p0.1}", "40±0.1"},
        {"40 %%p{\\H0.5x;0,1\\~mm}", "40 ±0,1\u00A0mm"},
        {"40 mm{\\H0.5x; %%p\\S1#16;\"}", "40 mm ±1/16\""},
        {"4{\\H0.5x;%%p0.1 max}", "4±0.1 max", 1.25},
        {"EG 1 {\\H0.5x;%%p0,00 = 312,45 m}", "EG 1 ±0,00 = 312,45 m", 1.25},
        {"EG 1\\P{\\H0.5x;%%p0,00}", "EG 1\n±0,00", 1.25},
        {"{\\H2x;{\\H3x;a}bcd}", "abcd", 5},
        {"\\H0;a\\Hx;b\\H-1;c\\H1e308;\\H10x;", "abc"},
    };
    for (const auto& c : cases) {
        const Entity entity = read_one("0 MTEXT / 40 2.5 / 1 " + std::string(c.written));
        ASSERT_TRUE(entity.as<Text>()) << c.written;
        EXPECT_EQ(entity.as<Text>()->s.str(), c.shown);
        EXPECT_DOUBLE_EQ(entity.as<Text>()->h, c.height) << c.written;
    }
}

TEST(DxfEntities, KeepTabsAndEndNoLineAtAFixedBlank) {
    // The tab becomes three fixed blanks and an ordinary one. At a width of 20 the last line is
    // too long, and it breaks at the ordinary blank before 1234 because the fixed blank holds 1234
    // and 5678 together.
    const Entity entity = read_one("0 MTEXT / 40 2.5 / 41 20 / 1 3^I250^Jabc 1234\\~5678");
    EXPECT_EQ(entity.as<Text>()->s.str(), "3\u00A0\u00A0\u00A0 250\nabc\n1234\u00A05678");
}

/// If a text lies in a plane that faces down, a TEXT has coordinates of this plane, but an MTEXT
/// has coordinates of the drawing. Both must give the same text.
TEST(DxfEntities, MirrorTextsOfOneLineAndOfMoreAlike) {
    // In the first pair, the TEXT at x = -10 is mirrored to 10, and the MTEXT at y = 5 goes down
    // by its height of 2, so both start at (10, 3). In the last pair the text runs upwards and its
    // upper side faces right. So the height is taken from x, and 10 - 2 = 8 matches the mirrored
    // -8.
    const std::pair<const char*, const char*> cases[] = {
        {"0 TEXT / 230 -1 / 10 -10 / 20 3 / 40 2 / 1 a",
         "0 MTEXT / 230 -1 / 10 10 / 20 5 / 40 2 / 1 a / 11 -1 / 21 0"},
        {"0 TEXT / 230 -1 / 10 -10 / 20 3 / 40 2 / 1 a",
         "0 MTEXT / 230 -1 / 10 10 / 20 5 / 40 2 / 1 a"},
        {"0 TEXT / 230 -1 / 10 -8 / 20 5 / 40 2 / 1 a / 50 90",
         "0 MTEXT / 230 -1 / 10 10 / 20 5 / 40 2 / 1 a / 11 0 / 21 1"},
    };
    for (const auto& [line, lines] : cases) {
        EXPECT_EQ(record_text(read_one(lines).geom), record_text(read_one(line).geom)) << lines;
    }
    // The loop compares the two readings only with each other. This fixed point catches an error
    // that both share.
    EXPECT_EQ(read_one(cases[0].second).as<Text>()->p, (P{10, 3}));
}

TEST(DxfEntities, WrapTextsWithAWidthAndKeepWhatWasEntered) {
    const Entity entity =
        read_one("0 MTEXT / 40 2.5 / 41 20 / 1 some words that need several lines");
    // `s` holds the lines as wrapped to the width of group 41, while `src` keeps the text without
    // the added line ends.
    const Text* text = entity.as<Text>();
    ASSERT_TRUE(text && text->has_src);
    EXPECT_EQ(text->src.str(), "some words that need several lines");
    EXPECT_NE(text->s.view().find('\n'), std::string_view::npos);
}

TEST(DxfEntities, ReadDimensionsOrTheirGraphics) {
    const std::string points = " / 10 0 / 20 5 / 13 0 / 23 0 / 14 9 / 24 0 / 1 <> / 3 ISO / 2 *D1";
    // The flag 32 is added to the type and must not hide that the type is 0. The angle of 90
    // degrees goes into `projection`, while the kind stays `Horizontal`. The text `<>` stands for
    // the measured length, so it isn't stored as an override.
    const Entity turned = read_one("0 DIMENSION / 70 32 / 50 90" + points);
    ASSERT_TRUE(turned.dim());
    EXPECT_EQ(turned.dim()->kind, DimKind::Horizontal);
    EXPECT_DOUBLE_EQ(turned.dim()->projection.value_or(0), pi / 2);
    EXPECT_EQ(turned.dim()->b, (P{9, 0}));
    EXPECT_FALSE(turned.dim()->over);
    EXPECT_EQ(turned.dim()->style.value_or("").str(), "ISO");

    // An angular dimension with these points becomes a reference to its block `*D1`, so the
    // graphics from the file are shown.
    const Entity angular = read_one("0 DIMENSION / 70 2" + points);
    ASSERT_TRUE(angular.as<Insert>());
    EXPECT_EQ(angular.as<Insert>()->name.str(), "*D1");
}

TEST(DxfEntities, ReadReferencesWithTheirArrays) {
    const Entity entity = read_one(
        "0 INSERT / 2 A / 10 1 / 20 2 / 41 2 / 42 0 / 50 180 / 70 3 / 71 2 / 44 10 / 45 5");
    const Insert* insert = entity.as<Insert>();
    ASSERT_TRUE(insert && insert->arr);
    EXPECT_EQ(insert->sx, 2);
    // A scale of 0 would flatten the block, so it is read as 1.
    EXPECT_EQ(insert->sy, 1);
    EXPECT_DOUBLE_EQ(insert->rot, pi);
    const auto* grid = std::get_if<ArrayDef::Rect>(&insert->arr->k);
    ASSERT_TRUE(grid);
    EXPECT_EQ(grid->cols, 3u);
    EXPECT_EQ(grid->rows, 2u);
    // The file gives the spacing in the drawing, but `dx` is stored before scaling: 10 / 2 = 5.
    // Along y the scale is 1, so 5 stays 5.
    EXPECT_EQ(grid->dx, 5);
    EXPECT_EQ(grid->dy, 5);
}

/// Each case is a hatch boundary with one curved edge, which leads from (1, 0) to (-1, 0).
TEST(DxfEntities, FollowCurvedHatchEdges) {
    struct Case {
        const char* edges;
        P passes;  // a point on the curve, mostly half way along
    };
    // With `73 0` an arc runs clockwise and its angles count the other way, so the same numbers
    // give the lower half. The spline has the control points (1, 0), (0, 2) and (-1, 0), and at
    // its middle y is 2 / 2 = 1.
    const Case cases[] = {
        {"92 1 / 93 1 / 72 2 / 40 1 / 50 0 / 51 180 / 73 1", {0, 1}},
        {"92 1 / 93 1 / 72 2 / 40 1 / 50 0 / 51 180 / 73 0", {0, -1}},
        {"92 1 / 93 1 / 72 2 / 40 -1 / 50 180 / 51 360 / 73 1", {std::sqrt(0.75), 0.5}},
        {"92 1 / 93 1 / 72 3 / 11 1 / 40 0.5 / 50 0 / 51 180 / 73 1", {0, 0.5}},
        {"92 1 / 93 1 / 72 3 / 11 1 / 40 0.5 / 50 0 / 51 180 / 73 0", {0, -0.5}},
        {"92 1 / 93 2 / 72 4 / 94 2 / 73 0 / 74 0 / 95 6 / 96 3 / 40 0 / 40 0 / 40 0 / 40 1 / 40 1 "
         "/ 40 1 "
         "/ 10 1 / "
         "20 0 / 10 0 / 20 2 / 10 -1 / 20 0 / 97 0 / 72 1 / 10 -1 / 20 0",
         {0, 1}},
        {"92 2 / 72 1 / 93 2 / 10 1 / 20 0 / 42 1 / 10 -1 / 20 0 / 42 0", {0, 1}},
    };
    for (const Case& c : cases) {
        const Entity entity = read_one("0 HATCH / " + std::string(c.edges) + " / 97 0");
        ASSERT_TRUE(entity.hatch()) << c.edges;
        // The start value of 1 lies far above the limit, so a loop without points near the curve
        // fails. The distance is measured to the vertices and not to the chords between them, so a
        // straight edge fails as well.
        double nearest = 1;
        for (const P point : entity.hatch()->loops[0]) {
            nearest = std::min(nearest, distance(point, c.passes));
        }
        EXPECT_LT(nearest, 0.01) << c.edges;  // the tolerance for hatches that are drawn here
    }
}

// Gives the groups of one straight hatch edge. The text ends with a separator, so that more groups
// can be appended directly.
std::string line_edge(P from, P to) {
    return message("72 1 / 10 {} / 20 {} / 11 {} / 21 {} / ", format_shortest(from.x),
                   format_shortest(from.y), format_shortest(to.x), format_shortest(to.y));
}

// `edges` has to end with a separator, because the closing group follows at once. If no hatch was
// read, the area is 0, which fails the comparisons of the callers.
double filled_area(const std::string& edges) {
    const Entity entity = read_one("0 HATCH / 92 1 / " + edges + "97 0");
    return entity.hatch() ? hatch::net_area(entity.hatch()->loops) : 0;
}

/// The boundary of a hatch is a room with a round bay. A file may store each of the four edges in
/// either direction, so all combinations are tried.
TEST(DxfEntities, FillTheWholeRoomHoweverItsEdgesRun) {
    const std::pair<P, P> walls[] = {{{0, 0}, {60, 0}}, {{60, 40}, {0, 40}}, {{0, 40}, {0, 0}}};
    const std::string bay = "72 2 / 10 60 / 20 20 / 40 20 / 50 270 / 51 90 / 73 ";
    // Bits 0 to 2 of `turned` reverse the three walls and bit 3 reverses the bay, which makes 2 *
    // 2 * 2 * 2 = 16 combinations.
    for (unsigned turned = 0; turned < 16; ++turned) {
        std::string edges = "93 4 / ";
        for (unsigned i = 0; i < 3; ++i) {
            const auto [from, to] = walls[i];
            edges += turned >> i & 1 ? line_edge(to, from) : line_edge(from, to);
            // The bay joins the first wall to the second, so it has to come between them. With `73
            // 0`, the same angles describe the same arc from its other end, bulging outwards as
            // before.
            if (i == 0) edges += bay + (turned & 8 ? "0 / " : "1 / ");
        }
        // The room has 60 * 40 = 2400 and the half circle of radius 20 adds 200 * pi. The
        // difference of 1 leaves room for the chords that replace the arc.
        EXPECT_NEAR(filled_area(edges), 2400 + 200 * pi, 1) << edges;
    }
    // If the edges don't touch, they are used in the order and direction of the file.
    EXPECT_EQ(filled_area("93 3 / " + line_edge({0, 0}, {10, 0}) + line_edge({5, 10}, {12, 1}) +
                          line_edge({0, 10}, {0, 0})),
              25);
}

/// A spline without control points must pass through its fit points. If it is closed, it must have
/// no corner at its start.
TEST(DxfEntities, BendCurvesThatHaveOnlyPoints) {
    const auto chords = [](const Geom& geom) {
        return geom::spline_points(std::get<Spline>(geom), 1e-4);
    };
    // The point (10, 10) occurs twice in a row, so the reader must also cope with a distance of 0
    // between fit points.
    const std::string wave = " / 11 0 / 21 0 / 11 10 / 21 10 / 11 10 / 21 10 / 11 20 / 21 0";
    const auto open = chords(read_one("0 SPLINE / 71 3" + wave).geom);
    const auto closed = chords(read_one("0 SPLINE / 71 3" + wave + " / 11 0 / 21 0").geom);
    for (const P through : {P{0, 0}, P{10, 10}, P{20, 0}}) {
        for (const auto& points : {open, closed}) {
            const auto away = [&](P point) { return distance(point, through); };
            // The nearest vertex is enough, as the curve is split finely. The fit points needn't
            // be vertices themselves.
            EXPECT_LT(away(std::ranges::min(points, {}, away)), 0.1);
        }
    }
    // The first and the last chord must point almost the same way where the closed curve meets
    // itself. A cosine above 0.99 means an angle of less than about 8 degrees.
    const P first = closed[1] - closed[0], last = closed.back() - closed[closed.size() - 2];
    EXPECT_GT(dot(first, last), 0.99 * length(first) * length(last));
    // The same spline is an edge of a hatch. If the edge were straight, the area would be a
    // triangle of 100 square units. The curve makes it larger.
    EXPECT_GT(filled_area("93 2 / 72 4 / 94 3 / 95 0 / 96 0 / 97 3" + wave + " / " +
                          line_edge({20, 0}, {0, 0})),
              110);
}

TEST(DxfDimensions, ShowWhatTheFileShowsAndFollowTheirLengthWhereTheyCan) {
    // The measured length is 3.5. If the text in the block shows just this number, no override is
    // needed, and with more text around it the number becomes `<>`. Text without this number, such
    // as 350 or 13.5, stays fixed. So does text whose number can't be told apart, such as `3.5 x
    // 3.5`, or belongs to a larger one, as in `3.5'-0"`.
    const struct {
        const char *typed, *shown;
        std::optional<std::string> over;
    } cases[] = {
        {"", "3.50", {}},
        {"", "3.5", {}},
        {"", "3,5", {}},
        {"", "{\\fArial;\\A1;3.500}", {}},
        {"", "", {}},
        {"", "3.50 m", "<> m"},
        {"", "2x3.5", "2x<>"},
        {"", "3.5 %%p0.1", "<> ±0.1"},
        {"", "ca. 3.5 cm", "ca. <> cm"},
        {"", "min. 3.5", "min. <>"},
        {"", "ca.\\~3.5", "ca.\u00A0<>"},
        {"", "2x\\~3.5", "2x\u00A0<>"},
        {"", "3,5, typ.", "<>, typ."},
        {"", "3.5 H7", "<> H7"},
        {"", "3.5\\S 0.00^ -0.03;", "<>  0.00/ -0.03"},
        {"<> typ.", "ca. 3.5 typ.", "ca. <> typ."},
        {"<> m", "3.50 m", "<> m"},
        {"3.50 m", "3.50 m", "3.50 m"},
        {"", "350", "350"},
        {"", "3", "3"},
        {"", "13.5", "13.5"},
        {"", "3,50{\\H0.7x;\\S5^ ;}", "3,50⁵"},
        {"", "3.5 \\S1#2;", "3.5 1/2"},
        {"", "1.2.3", "1.2.3"},
        {"", "3.5 x 3.5", "3.5 x 3.5"},
        {"", "3'-6\"", "3'-6\""},
        {"", "3.5'-0\"", "3.5'-0\""},
        {"", "3.5 [137.8]", "3.5 [137.8]"},
        {"", "\\S3.6^ 3.5;", "3.6/ 3.5"},
    };
    for (const auto& c : cases) {
        const auto drawing = read_dxf(
            section("BLOCKS",
                    "0 BLOCK / 2 *D1 / 0 MTEXT / 1 " + std::string(c.shown) + " / 0 ENDBLK") +
            entities_file("0 DIMENSION / 2 *D1 / 70 1 / 10 0 / 20 1 / 13 0 / 23 0 / 14 3.5 / 24 0 "
                          "/ 1 " +
                          std::string(c.typed)));
        ASSERT_TRUE(drawing);
        const auto& over = drawing->entity(0)->dim()->over;
        EXPECT_EQ(over ? std::optional(over->str()) : std::nullopt, c.over) << c.shown;
        // The dimension still follows its length if it has no override or one that contains `<>`.
        // A warning is due only if the text is fixed and the file itself didn't type one.
        const bool follows = !c.over || c.over->find("<>") != std::string::npos;
        EXPECT_EQ(warnings_of(*drawing).empty(), follows || *c.typed) << c.shown;
    }
}

/// A DXF file with a dimension of the length 12.5. The text height of its style is 2.5.
struct StyledDimension {
    std::string style;    // more groups of the dimension style
    std::string letters;  // text in the block of the dimension; if empty, there is no block
    std::string own;      // more groups of the dimension
    std::string header = "9 $LUNITS / 70 2";

    Dim read() const {
        const std::string block = "0 BLOCK / 2 *D1 / 0 MTEXT / " + letters + " / 0 ENDBLK";
        const auto drawing = read_dxf(
            section("HEADER", header) +
            section("TABLES", "0 DIMSTYLE / 2 S / 140 2.5 / 271 2 / " + style) +
            (letters.empty() ? "" : section("BLOCKS", block)) +
            entities_file("0 DIMENSION / 2 *D1 / 3 S / 70 0 / 10 0 / 20 20 / 13 0 / 23 0 / "
                          "14 12.5 / 24 0" +
                          (own.empty() ? "" : " / " + own)));
        const Entity* entity = drawing->entity(0);
        // With the group `67 1` the dimension lies on a sheet and not in the model, so it is taken
        // from the first layout.
        return entity ? *entity->dim() : *drawing->layouts.at(0).entities.at(0)->dim();
    }
};

// Wraps values that a single dimension sets in place of those of its style. They come in pairs,
// first the group code and then its value: `1070 40 / 1040 2` sets group 40, the scale, to 2.
std::string own_style(const std::string& values) {
    return "1001 ACAD / 1000 DSTYLE / 1002 { / " + values + " / 1002 }";
}

TEST(DxfDimensions, HaveLettersAsHighAsTheirBlockShows) {
    const struct {
        StyledDimension dimension;
        double k = 1;
        std::optional<double> height;
    } cases[] = {
        {{"40 1", "40 2.5 / 1 12.5"}},
        {{"40 1", "40 5 / 1 12.5"}, 1, 5},
        {{"40 2", "40 5 / 1 12.5"}},
        {{"40 2", "40 2.5 / 1 12.5"}, 1, 1.25},
        {{"40 1", "40 250 / 1 12.5", own_style("1070 40 / 1040 0")}, 100},
        {{"40 3", "40 5 / 1 12.5", own_style("1070 40 / 1040 2 / 1070 140 / 1040 2.5")},
         2 / 3.0,
         2.5},
        {{"40 1", "40 2.5 / 1 12.5{\\H0.5x;\\S+0.01^-0.02;}"}},
        {{"40 0", "40 0 / 1 12.5"}},
        {{"40 1", "40 2.5 / 1 8{\\H0.7x;H7 fit}"}},
        {{"40 1", "40 2.5 / 1 {\\H3x;%%c abc}12.5"}},
        {{"40 1", "40 2.5 / 1 12.5 / 0 TEXT / 40 9 / 1 %%c"}},
        {{"40 1", "40 5 / 1 {\\H2x;\\S1#2;}x"}, 1, 5},
    };
    for (const auto& c : cases) {
        const Dim dim = c.dimension.read();
        EXPECT_DOUBLE_EQ(dim.k, c.k) << c.dimension.style << c.dimension.letters;
        EXPECT_EQ(dim.text_h, c.height) << c.dimension.style << c.dimension.letters;
    }
}

TEST(DxfDimensions, HaveTheirOwnDecimals) {
    const auto own = [](const std::string& values) {
        return StyledDimension{"40 1", "", own_style(values)};
    };
    // The style itself has 2 decimals, from the group `271 2` in `read`. So an own value of 2
    // needs no other style, and neither does one that is negative or unreadable.
    const std::pair<StyledDimension, const char*> cases[] = {
        {own("1070 271 / 1070 1"), "S (1 decimal)"},
        {own("1070 271 / 1070 0"), "S (0 decimals)"},
        {own("1070 271 / 1070 4"), "S (4 decimals)"},
        {own("1070 271 / 1070 2"), "S"},
        {own("1070 271 / 1070 -1"), "S"},
        {own("1070 271 / 1070 x"), "S"},
        // In these dimensions, zeros at the end of a number are left out (group 78). This program
        // can't do that. So it doesn't give them more decimals than their style has.
        {own("1070 78 / 1070 8 / 1070 271 / 1070 4"), "S"},
        {own("1070 78 / 1070 8 / 1070 271 / 1070 1"), "S (1 decimal)"},
        {own("1070 277 / 1070 4 / 1070 271 / 1070 1"), "S"},
    };
    for (const auto& [dimension, style] : cases) {
        EXPECT_EQ(dimension.read().style.value_or("").view(), style) << dimension.own;
    }
}

// `decimals` gives the dimension its own number of decimals, or none if empty. The separator at
// the end lets several objects be joined with a plain `+`.
std::string dimension_of_style(const std::string& style, const std::string& decimals = "") {
    return "0 DIMENSION / 70 1 / 10 0 / 20 1 / 13 0 / 23 0 / 14 2.125 / 24 0 / 3 " + style +
           (decimals.empty() ? " / " : " / " + own_style("1070 271 / 1070 " + decimals) + " / ");
}

/// The style of most dimensions in the file becomes the current style. So a new dimension shows as
/// many decimals as the existing ones.
TEST(DxfDimensions, GiveNewOnesTheStyleOfMost) {
    const std::string s = dimension_of_style("S"), t = dimension_of_style("T"),
                      s1 = dimension_of_style("S", "1"), s2 = dimension_of_style("S", "2"),
                      leader = "0 LEADER / 3 S / 10 0 / 20 0 / 10 5 / 20 5 / ";
    const struct {
        // In the second case T has two dimensions, but S has three together with its variants, so
        // S wins. Plain S becomes the current style there although its variant occurs more often.
        // In the fourth case no dimension uses plain S, so the most frequent variant is taken.
        std::string objects, current, stored;
    } cases[] = {
        {s + s1 + s1, "S", "S, S (1 decimal) 2"},
        {t + t + s + s1 + s1, "S", "S, S (1 decimal) 2, T"},
        {t + t + t + s1 + s2, "T", "S (1 decimal) 2, S (2 decimals), T"},
        {t + s1 + s2 + s2 + leader, "S (2 decimals)", "S (1 decimal) 2, S (2 decimals), T"},
        {leader, "S", "S"},
    };
    for (const auto& c : cases) {
        // The table already has `s (1 Decimal)`, which differs from the new name only in case. So
        // the new style gets a 2 at its end.
        const auto drawing = read_dxf(section("TABLES",
                                              "0 DIMSTYLE / 2 S / 271 3 / 0 DIMSTYLE / 2 T / "
                                              "0 DIMSTYLE / 2 s (1 Decimal)") +
                                      entities_file(c.objects + "0 POINT"));
        ASSERT_TRUE(drawing);
        const Props& settings = drawing->settings;
        EXPECT_EQ(styles::current_name(settings, dim_style_kind), c.current);
        EXPECT_EQ(join(styles::names(settings, dim_style_kind), ", "), c.stored);
        for (const std::string& name : styles::names(settings, dim_style_kind)) {
            const Json& record = *styles::record(settings, dim_style_kind, name);
            const std::size_t written = name.find("(");
            // S has 3 decimals from the table, and T, which states none, gets 4. The name of a
            // variant carries its number as the digit after the bracket.
            const int decimals = name == "S"            ? 3
                                 : written == name.npos ? 4
                                                        : name[written + 1] - '0';
            EXPECT_EQ(record.at("dimPrec"), decimals) << name;
        }
    }
}

/// Files of release 12 don't store the number of decimals of a dimension style. So the reader takes
/// it from the texts in the dimensions' blocks.
TEST(DxfDimensions, TellTheirStyleHowManyDecimalsItHas) {
    const std::string header = "9 $LUPREC / 70 4 / 9 $LUNITS / 70 2 / 9 $ACADVER / 1 ";
    const struct {
        std::string header, texts;
        int decimals;
    } cases[] = {
        {header + "AC1009", "1 120", 2},
        {header + "AC1009", "1 120.125", 3},
        {header + "AC1009", "1 R3,5 / 0 TEXT / 1 0.625 mm", 3},
        {header + "AC1009", "1 1.13 / 0 TEXT / 1 5", 3},
        {header + "AC1009", "1 12.50 / 0 TEXT / 1 0", 2},
        {header + "AC1009", "1 0.123456", 4},
        {"9 $LUPREC / 70 1 / 9 $ACADVER / 1 AC1006", "1 0.125", 1},
        {header + "AC1015", "1 120", 4},
        {"9 $LUPREC / 70 4 / 9 $LUNITS / 70 4 / 9 $ACADVER / 1 AC1009", "1 120", 4},
    };
    for (const auto& c : cases) {
        const auto drawing = read_dxf(
            section("HEADER", c.header) + section("TABLES", "0 DIMSTYLE / 2 S") +
            section("BLOCKS", "0 BLOCK / 2 *D1 / 0 TEXT / " + c.texts + " / 0 ENDBLK") +
            entities_file(
                "0 DIMENSION / 2 *D1 / 3 S / 70 0 / 10 0 / 20 1 / 13 0 / 23 0 / 14 120 / 24 0"));
        ASSERT_TRUE(drawing);
        const Json* style = styles::record(drawing->settings, dim_style_kind, "S");
        ASSERT_TRUE(style);
        EXPECT_EQ(style->at("dimPrec"), c.decimals) << c.header << c.texts;
    }
}

TEST(DxfDimensions, GiveTheirScaleToAStyleThatHasNone) {
    const auto block = [](std::string_view name, std::string_view height) {
        return message("0 BLOCK / 2 {} / 0 TEXT / 40 {} / 1 12.5 / 0 ENDBLK", name, height);
    };
    const std::string points = " / 3 S / 10 0 / 20 20 / 13 0 / 23 0 / 14 12.5 / 24 0";
    const auto drawing =
        read_dxf(section("TABLES", "0 DIMSTYLE / 2 S / 40 0 / 140 2.5") +
                 section("BLOCKS", block("*D1", "250") + " / " + block("*D2", "500")) +
                 entities_file("0 LEADER / 3 S / 10 0 / 20 0 / 10 5 / 20 5 / 0 DIMENSION / 2 *D1" +
                               points + " / 0 DIMENSION / 2 *D2" + points));
    ASSERT_TRUE(drawing);
    // The scale of 0 has to come from the blocks: letters of 250 at a text height of 2.5 need 100.
    EXPECT_EQ(styles::record(drawing->settings, dim_style_kind, "S")->at("dimScale"), 100);
    // The leader has no block of its own. It gets its height from the scale found for the style,
    // 2.5 * 100.
    EXPECT_EQ(drawing->entity(0)->as<Leader>()->h, 250);
    EXPECT_EQ(drawing->entity(1)->dim()->k, 1);
    // The letters of the second block are 500 high, twice what the style now gives, so the rest
    // goes into `k`.
    EXPECT_EQ(drawing->entity(2)->dim()->k, 2);
}

/// The second dimension names no style. So its text height comes from the text in its block, not
/// from the style S.
TEST(DxfDimensions, FitTheirLettersWhereTheFileLacksTheirStyle) {
    const std::string points = " / 70 0 / 10 0 / 20 20 / 13 0 / 23 0 / 14 12.5 / 24 0";
    const auto drawing =
        read_dxf(section("TABLES", "0 DIMSTYLE / 2 S / 140 2.5 / 41 2.5") +
                 section("BLOCKS", "0 BLOCK / 2 *D1 / 0 TEXT / 40 0.125 / 1 12.5 / 0 ENDBLK") +
                 entities_file("0 DIMENSION / 3 S" + points + " / 0 DIMENSION / 2 *D1" + points));
    ASSERT_TRUE(drawing);
    const Dim& dim = *drawing->entity(1)->dim();
    EXPECT_EQ(dim.style.value_or("").view(), "Standard");
    const DimStyle style = DimStyle::resolve(
        drawing->settings, styles::record(drawing->settings, dim_style_kind, "Standard"));
    // The size is reached through `k` and not through an own text height, because `k` scales the
    // arrows along with the letters.
    EXPECT_FALSE(dim.text_h);
    EXPECT_DOUBLE_EQ(style.text_height * style.scale * dim.k, 0.125);
    EXPECT_DOUBLE_EQ(style.arrow_size * style.scale * dim.k, 0.125);
}

TEST(DxfDimensions, ShowWhatTheirStyleWouldWriteWhereNoBlockDoes) {
    // The length is 12.5 and the style has 2 decimals. The factor 144 of 0.1 gives 1.25, and a
    // negative factor counts only on a sheet, marked by `67 1`. Group 45 rounds to a multiple:
    // 12.5 becomes 15.00 in steps of 5. A factor set by the dimension itself wins over the style,
    // so 2 gives 25.00. If the block shows 12.5, this is used and not the factor.
    const std::pair<StyledDimension, const char*> cases[] = {
        {{"144 1 / 45 0 / 3 <>"}, nullptr},
        {{"144 0.1"}, "1.25"},
        {{"144 0.1", "1 12.5"}, nullptr},
        {{"144 -0.1"}, nullptr},
        {{"144 -0.1", "", "67 1"}, "1.25"},
        {{"45 5"}, "15.00"},
        {{"3 Ø<>"}, "Ø<>"},
        {{"3  m", "", "1 <> typ."}, "<> m typ."},
        {{"144 0.1", "", "1 <> typ."}, "1.25 typ."},
        {{"144 0.1", "", "1 L"}, "L"},
        {{"3 Ø<>", "", own_style("1070 144 / 1040 2 / 1070 3 / 1000 <> cm")}, "25.00 cm"},
        // This program writes feet and fractions in another way. So the dimension keeps the text of
        // its block.
        {{"277 4", "1 12.5\""}, "12.5\""},
        {{"277 5", "1 12.5"}, "12.5"},
        {{"270 4", "1 12.5\""}, "12.5\""},
        {{"40 1", "1 12.5\"", "", "9 $LUNITS / 70 4"}, "12.5\""},
        {{"277 4"}, nullptr},
    };
    for (const auto& [dimension, shown] : cases) {
        const auto over = dimension.read().over;
        // A missing override is compared as an empty text, so the two can't be told apart here.
        EXPECT_EQ(over.value_or("").view(), shown ? shown : "") << dimension.style << dimension.own;
    }
}

}  // namespace
}  // namespace quv::io_dxf
