/*
 * Builds small drawings in memory, exports them with `write_dxf_r12` and checks the result in one
 * of three ways. The text of the file is searched for groups in the short form of `groups`, the
 * objects in the model are turned back into that short form by `written`, or the file is read
 * again with `read_dxf` and compared with the drawing. `outline_of` reduces such a list further,
 * to record types and colours, where just the order or the colour matters. The tests at the end
 * don't write a file: they check the message of `export_loss_notice`, which tells the user what
 * the format loses. Tests share no state, and the expected strings depend on the exact order of
 * the groups in a record.
 */
#include <gtest/gtest.h>

#include "base/fonts/fonts.h"
#include "base/json.h"
#include "base/numbers.h"
#include "dxf_text.h"
#include "model/blocks/blocks.h"

namespace quv::io_dxf {
namespace {

/// Returns the records that the DXF file has for the objects in the model, in the short form that
/// `groups` takes.
std::string written(const Document& drawing) {
    // The search for the end starts behind the heading of the section, because the sections before
    // this one end with the same "0 ENDSEC". The result has neither the heading nor the end of the
    // section.
    const std::string file = write_dxf_r12(drawing);
    const std::string start = groups("0 SECTION / 2 ENTITIES");
    const std::size_t begin = file.find(start) + start.size();
    const std::size_t end = file.find(groups("0 ENDSEC"), begin);
    std::string list;
    // Lines alternate between a group code and its value, so this flag flips on every line. A code
    // is followed by a blank and a value by nothing, and a slash goes before each code except the
    // first. So the lines "0", "LINE", "8", "0" become "0 LINE / 8 0".
    bool is_code = true;
    for (std::string_view line : split(std::string_view(file).substr(begin, end - begin), '\n')) {
        // An empty line ends the list. So a record with an empty value would cut the result short
        // at that value.
        if (line.empty()) break;
        if (is_code && !list.empty()) list += " / ";
        list += std::string(line) + (is_code ? " " : "");
        is_code = !is_code;
    }
    return list;
}

// Puts the object alone into a new drawing. So what depends on the other objects, such as the ends
// of construction lines, is decided by this object itself.
std::string written(Entity entity) {
    Document drawing;
    drawing.push_entity(std::move(entity));
    return written(drawing);
}

TEST(DxfWriter, WritesTheFrameOfAnEmptyDrawing) {
    const std::string file = write_dxf_r12(Document());
    // The drawing has no objects, so the scale of the dashes and the size of the points have their
    // basic values, 0.7 and 1. Other tests multiply these values by the length of a millimetre of
    // paper.
    EXPECT_TRUE(file.starts_with(
        groups("0 SECTION / 2 HEADER / 9 $ACADVER / 1 AC1009 / 9 $INSUNITS / 70 4 / "
               "9 $LTSCALE / 40 0.7 / 9 $PDMODE / 70 2 / 9 $PDSIZE / 40 1 / 0 ENDSEC / "
               "0 SECTION / 2 TABLES / 0 TABLE / 2 LAYER / 70 2 / 0 LAYER / 2 0 / 70 0 / 62 7 / "
               "6 CONTINUOUS")));
    // The total length in group 40 must agree with the dashes and gaps that follow it: 10 + 2.5 +
    // 2 + 2.5 = 17. Gaps are negative in the list but count with their absolute length. Group 73
    // must be the number of these entries, here 4.
    EXPECT_NE(
        file.find(groups("0 LTYPE / 2 CENTER / 70 0 / 3 Center / 72 65 / 73 4 / 40 17 / 49 10 / "
                         "49 -2.5 / 49 2 / 49 -2.5")),
        std::string::npos);
    EXPECT_TRUE(
        file.ends_with(groups("0 ENDTAB / 0 ENDSEC / 0 SECTION / 2 BLOCKS / 0 ENDSEC / "
                              "0 SECTION / 2 ENTITIES / 0 ENDSEC / 0 EOF")));
}

// Returns the number in group 40 directly behind the name of the variable. The variable must be in
// the file with this group code, since a missing one isn't recognised here. A value that isn't a
// number gives 0.
double header_number(const Document& drawing, std::string_view variable) {
    const std::string file = write_dxf_r12(drawing);
    const std::string start = std::string(variable) + "\n40\n";
    const std::size_t value = file.find(start) + start.size();
    return parse_number(file.substr(value, file.find('\n', value) - value)).value_or(0);
}

/// In other programs, a line must have as many dashes as in a print of this program, and a point
/// must have the same size.
TEST(DxfWriter, MeasuresDashesAndPointsOnPaper) {
    // An A3 sheet is 420 mm wide. A line of 4200 mm therefore needs a scale of 1:10, and a
    // millimetre of paper is 10 units long. In metres, 8.4 units are 8400 mm, so the scale is 1:20
    // and the result is 20 × 0.001 = 0.02. With an annotation scale of 0.01, this scale counts and
    // nothing is fitted: 0.001 / 0.01 = 0.1.
    const struct {
        const char* unit;
        double annotation_scale, linetype_scale, length;
        double expected;  // length of a millimetre of paper, in drawing units
    } cases[] = {
        {"mm", 1, 1, 100, 1},   {"mm", 1, 2, 100, 1},   {"mm", 1, 1, 4200, 10},
        {"m", 1, 1, 8.4, 0.02}, {"m", 0.01, 1, 8, 0.1}, {"m", 1, 1, 0.1, 0.001},
    };
    for (const auto& c : cases) {
        Document drawing;
        drawing.settings.set("units", Json{{"insertion", c.unit}});
        drawing.settings.set_number("annoScale", c.annotation_scale);
        drawing.settings.set_number("ltScale", c.linetype_scale);
        drawing.push_entity(entity_of(Line{{0, 0}, {c.length, 0}}));
        // The linetype scale of the drawing changes the dashes but not the points. In the second
        // case, $LTSCALE is 0.7 × 2 × 1 = 1.4, while $PDSIZE stays 1.
        EXPECT_NEAR(header_number(drawing, "$LTSCALE"), 0.7 * c.linetype_scale * c.expected, 1e-12)
            << c.unit << c.length;
        EXPECT_NEAR(header_number(drawing, "$PDSIZE"), c.expected, 1e-12) << c.unit << c.length;
        // Points shown as circles are written at twice the size. The drawing is otherwise the
        // same, so the factor of 2 comes from this setting alone.
        drawing.settings.set_text("ptype", "circle");
        EXPECT_NEAR(header_number(drawing, "$PDSIZE"), 2 * c.expected, 1e-12);
    }
}

/// If a drawing at 1:1 is larger than an A3 sheet, the writer assumes that it is scaled to fit on
/// one. Points and texts far away from the other objects don't count.
TEST(DxfWriter, FitsDrawingsOnPaper) {
    // The outline is 4200 units long, ten times the width of an A3 sheet, which gives 0.7 × 10 =
    // 7. If the point or the text at 1,000,000 counted, the scale would be more than 200 times as
    // large.
    const Geom outline = Line{{0, 0}, {4200, 0}}, far_point = Point{{1e6, 0}};
    const struct {
        std::vector<Geom> objects;
        double scale;
    } cases[] = {
        {{outline, Line{{0, 0}, {42, 0}}}, 7},
        {{outline, far_point, Text{.p = {1e6, 0}, .s = "far away"}}, 7},
        {{Point{{0, 0}}, Point{{42000, 0}}}, 70},
    };
    for (const auto& [objects, scale] : cases) {
        Document drawing;
        for (const Geom& geom : objects) {
            Entity entity = entity_of(geom);
            // Compares addresses, so just the last object gets the dashes, even if two objects are
            // equal. In the first case, this is the line of 42 units. The scale must still follow
            // the larger outline, since the line alone would give 0.7.
            if (&geom == &objects.back()) entity.lt = linetype::index_from_name("Dashed");
            drawing.push_entity(entity);
        }
        EXPECT_NEAR(header_number(drawing, "$LTSCALE"), scale, 1e-9);
    }
}

/// The extents in the header include everything that other programs show. They include hidden
/// objects, but no objects on frozen layers.
TEST(DxfWriter, SaysHowFarTheDrawingReaches) {
    Document drawing;
    // Writes the drawing anew on each call, because it refers to the drawing instead of copying
    // it. So the same check sees the objects that are added between the calls.
    const auto says = [&](std::string_view list) {
        return write_dxf_r12(drawing).find(groups(list)) != std::string::npos;
    };
    // Without objects there are no extents, and the variables must be absent rather than have some
    // default value.
    EXPECT_FALSE(says("9 $EXTMIN"));
    // The line in the block reaches from (0, 0) to (4, 2). The reference moves it by 1 to the
    // right, so the extents are (1, 0) to (5, 2). This shows that the position of the reference is
    // applied to the contents of the block.
    drawing.blocks.put("A", Shared<Block>(Block{{entity_of(Line{{0, 0}, {4, 2}})}}));
    drawing.push_entity(entity_of(Insert{.name = "A", .p = {1, 0}}));
    Entity unseen = entity_of(Line{{9, 9}, {50, 50}});
    unseen.layer = 1;
    drawing.layers[1].frozen = true;
    drawing.push_entity(unseen);
    EXPECT_TRUE(says("9 $EXTMIN / 10 1 / 20 0 / 9 $EXTMAX / 10 5 / 20 2"));
    // This line goes up to 9 at x = 0, so it moves the lower left corner from 1 to 0 and the upper
    // edge from 2 to 9. The right edge stays at 5, and the frozen line still doesn't count.
    Entity hidden = entity_of(Line{{0, 0}, {0, 9}});
    hidden.hidden = Entity::Hidden;
    drawing.push_entity(hidden);
    EXPECT_TRUE(says("9 $EXTMIN / 10 0 / 20 0 / 9 $EXTMAX / 10 5 / 20 9"));
}

/// In the file, construction lines end near the other objects. If they were kilometres long, a view
/// of the whole drawing would show nothing else.
TEST(DxfWriter, EndsConstructionLinesWhereTheDrawingEnds) {
    // With the flag set, the line is a ray that starts at `a` and is endless in one direction.
    // Without it, both ends may be moved.
    const auto endless = [](P a, P b, bool ray) {
        Entity line = entity_of(Line{a, b});
        line.props.set_flag("constructionRay", ray);
        return line;
    };
    const Entity across = endless({-1e5, 3}, {1e5, 3}, false);
    const std::string whole = "0 LINE / 8 0 / 10 -100000 / 20 3 / 11 100000 / 21 3";
    // There is nothing whose extents could limit the line, so it keeps the ends that it has in the
    // drawing.
    EXPECT_EQ(written(across), whole) << "nothing else shows";

    const Entity outline = entity_of(Pline{{{0, 0}, {20, 0}, {20, 10}, {0, 10}}, {}, true});
    // The ends lie beyond the drawing by 5% of its longer side. The outline is 20 wide, which
    // gives a margin of 1 and ends at -1 and 21. The ray keeps its start at 5. The last line lies
    // at y = 30 and so makes the drawing 30 high, which gives a margin of 1.5.
    const std::pair<Entity, const char*> cases[] = {
        {across, "10 -1 / 20 3 / 11 21 / 21 3"},
        {endless({5, 3}, {1e5, 3}, true), "10 5 / 20 3 / 11 21 / 21 3"},
        {endless({-1e5, 30}, {1e5, 30}, false), "10 -1.5 / 20 30 / 11 21.5 / 21 30"},
    };
    for (const auto& [line, ends] : cases) {
        Document drawing;
        drawing.push_entity(outline);
        drawing.push_entity(line);
        EXPECT_TRUE(written(drawing).ends_with(ends)) << written(drawing);
        Document with_block;
        // Nothing refers to this block, but its line must still be cut, and at the same ends as in
        // the model. For a block without references, its own contents set the limits.
        with_block.blocks.put("A", Shared<Block>(Block{{outline, line}}));
        EXPECT_NE(write_dxf_r12(with_block).find(groups(ends)), std::string::npos) << ends;
    }

    // The block itself reaches only from -5 to 5, but its axis must also cross the drawing in
    // which it is placed. With the reference at x = 14, the expected ends lie at 14 - 16.5 = -2.5
    // and 14 + 16.5 = 30.5, so the axis spans the outline from 0 to 20.
    Document with_axis;
    with_axis.blocks.put("Axis", Shared<Block>(Block{{across, entity_of(Circle{{0, 3}, 5})}}));
    with_axis.push_entity(entity_of(Insert{.name = "Axis", .p = {14, 0}}));
    with_axis.push_entity(outline);
    EXPECT_NE(write_dxf_r12(with_axis).find(groups("10 -16.5 / 20 3 / 11 16.5 / 21 3")),
              std::string::npos);
}

TEST(DxfWriter, WritesRecordsByKind) {
    Entity styled = entity_of(Circle{{1, 2}, 3});
    styled.color = Color::rgb(255, 0, 0);
    styled.lt = linetype::by_block;
    styled.props.set_number("linetypeScale", 2);
    styled.props.set_flag("dxfInvisible", true);
    // Pure red has an exact counterpart among the index colours, 1. The linetype scale and the
    // invisibility come before the layer, and the geometry comes last.
    EXPECT_EQ(written(styled),
              "0 CIRCLE / 48 2 / 60 1 / 8 0 / 6 BYBLOCK / 62 1 / 10 1 / 20 2 / 40 3");

    // Angles are in radians in the program and in degrees in the file, so pi / 2 becomes 90. A
    // text becomes one record for each line that isn't empty: the second one lies 1.6 × 2 = 3.2
    // lower, the carriage return is dropped, and an empty text leaves no record at all. A solid
    // has four corners in the file, so a triangle repeats its third point.
    const std::pair<Geom, const char*> cases[] = {
        {Line{{0, 0}, {10, 0.1}}, "0 LINE / 8 0 / 10 0 / 20 0 / 11 10 / 21 0.1"},
        {Arc{{0, 0}, 1, 0, pi / 2}, "0 ARC / 8 0 / 10 0 / 20 0 / 40 1 / 50 0 / 51 90"},
        {Pline{{{0, 0}, {1, 0}}, {0.5}, true},
         "0 POLYLINE / 8 0 / 66 1 / 70 1 / 0 VERTEX / 8 0 / 10 0 / 20 0 / 42 0.5 / "
         "0 VERTEX / 8 0 / 10 1 / 20 0 / 0 SEQEND / 8 0"},
        {Text{.h = 2, .s = "a\r\nb\n"},
         "0 TEXT / 8 0 / 10 0 / 20 0 / 40 2 / 1 a / 50 0 / "
         "0 TEXT / 8 0 / 10 0 / 20 -3.2 / 40 2 / 1 b / 50 0"},
        {Text{}, ""},
        {Solid{{{0, 0}, {1, 0}, {0, 1}}},
         "0 SOLID / 8 0 / 10 0 / 20 0 / 11 1 / 21 0 / 12 0 / 22 1 / 13 0 / 23 1"},
    };
    for (const auto& [geom, expected] : cases) EXPECT_EQ(written(entity_of(geom)), expected);
}

/// The flag 128 makes the dashes of a polyline continue around its corners. Polylines without
/// dashes must not have this flag, because some programs recognise a closed polyline only by flags
/// of exactly 1.
TEST(DxfWriter, LetsDashesOfPolylinesRunOnOverCorners) {
    // A closed polyline with dashes has the flags 1 + 128 = 129. With the linetype of its layer,
    // the name in the layer decides, whatever its case. Outside a block there is nothing that a
    // linetype "by block" could refer to, so the outline counts as continuous even though its
    // layer has dashes.
    const std::uint8_t dashed = linetype::index_from_name("Dashed");
    const struct {
        std::uint8_t linetype;
        const char *of_layer, *flags;
    } cases[] = {{linetype::by_layer, "Continuous", "1"},
                 {linetype::by_layer, "hidden", "129"},
                 {dashed, "Continuous", "129"},
                 {linetype::continuous, "hidden", "1"},
                 {linetype::by_block, "hidden", "1"}};
    for (const auto& [linetype, of_layer, flags] : cases) {
        Document drawing;
        drawing.layers[0].linetype = of_layer;
        Entity outline = entity_of(Pline{{{0, 0}, {1, 0}, {1, 1}}, {}, true});
        outline.lt = linetype;
        drawing.push_entity(outline);
        // The separators on both sides make the whole value match. Without the last one, a search
        // for the flags 1 would also find 129.
        const std::string wanted = " / 66 1 / 70 " + std::string(flags) + " / ";
        EXPECT_NE(written(drawing).find(wanted), std::string::npos) << written(drawing);
    }
}

/// Some programs ignore the alignment of a text and let it start at its first point. So the first
/// point in the file is the left end of the text, even if the text is centred.
TEST(DxfWriter, SaysWhereAlignedTextsBegin) {
    const double width = fonts::line_width(fonts::default_family, "Room A", 2);
    for (const TextAlign align : {TextAlign::Center, TextAlign::Right}) {
        Document drawing;
        drawing.push_entity(
            entity_of(Text{.p = {5, 1}, .h = 2, .rot = pi / 2, .s = "Room A", .align = align}));
        const std::string text = written(drawing);
        // The text is turned by 90 degrees and runs upwards, so its beginning lies below the
        // alignment point and x stays 5. A centred text begins half its width below, and one
        // aligned to the right begins its full width below.
        const P start{5, 1 - (align == TextAlign::Right ? width : width / 2)};
        // The first group 20 is the y of the start. The number begins 6 characters further on,
        // behind " / 20 ", and ends at the next blank. It is compared with a tolerance, because it
        // depends on the measured width of the text.
        const std::size_t y = text.find(" / 20 ");
        EXPECT_NEAR(parse_number(text.substr(y + 6, text.find(' ', y + 6) - y - 6)).value_or(0),
                    start.y, 1e-9);
        // The second point and the alignment in group 72 keep the original placement for programs
        // that do respect them.
        EXPECT_TRUE(text.ends_with(message(" / 50 90 / 72 {} / 11 5 / 21 1", int(align)))) << text;
        const Result<Document> read = read_dxf(write_dxf_r12(drawing));
        ASSERT_TRUE(read);
        // The reader must take the second point as the position. If it took the first one, an
        // aligned text would move each time that a drawing is saved and opened.
        EXPECT_EQ(read->entities.at(0)->as<Text>()->p, P(5, 1));
    }
}

TEST(DxfWriter, TakesOtherKindsApart) {
    // A whole ellipse becomes a closed polyline that begins at the end of its long axis, here at x
    // = 2. With a start and an end angle, the polyline must stay open, or a chord would join its
    // ends.
    const std::string ellipse = written(entity_of(Ellipse{{0, 0}, 2, 1, 0, {}, {}}));
    EXPECT_TRUE(ellipse.starts_with("0 POLYLINE / 8 0 / 66 1 / 70 1 / 0 VERTEX / 8 0 / 10 2 "));
    const std::string half = written(entity_of(Ellipse{{0, 0}, 2, 1, 0, 0.0, pi}));
    EXPECT_TRUE(half.starts_with("0 POLYLINE / 8 0 / 66 1 / 70 0"));
    const std::string spline = written(entity_of(Spline{{{0, 0}, {1, 1}, {2, 0}}, 2, {}, {}}));
    EXPECT_TRUE(spline.starts_with("0 POLYLINE / 8 0 / 66 1 / 70 0 / 0 VERTEX"));
    // A ring becomes two half circles, each with a bulge of 1, and a width. Radii of 1 and 3 give
    // a middle radius of 2 and a width of 2, so the vertices lie at 5 - 2 = 3 and 5 + 2 = 7. The
    // linetype is continuous, so that the linetype of a layer can't break the ring into dashes.
    EXPECT_EQ(written(entity_of(Donut{{5, 0}, 1, 3})),
              "0 POLYLINE / 8 0 / 6 CONTINUOUS / 40 2 / 41 2 / 66 1 / 70 1 / "
              "0 VERTEX / 8 0 / 10 3 / 20 0 / 42 1 / 0 VERTEX / 8 0 / 10 7 / 20 0 / 42 1 / 0 "
              "SEQEND / 8 0");

    Hatch fill;
    fill.htype = HatchType::Solid;
    fill.pattern = "SOLID";
    fill.loops = {{{0, 0}, {4, 0}, {4, 4}}};
    EXPECT_NE(written(entity_of(Shared<Hatch>(fill))).find("0 SOLID"), std::string::npos);

    // If a text is to the left of its leader, the leader begins at the end of the text. So the text
    // is aligned to the right.
    const std::string leader = written(entity_of(Leader{{{0, 0}, {-9, 0}}, "note"}));
    EXPECT_NE(leader.find("1 note / 50 0 / 72 2 / 11 -"), std::string::npos) << leader;
}

/// Small objects must be divided into enough lines. In a drawing in metres, for example, 0.05 units
/// are 5 cm.
TEST(DxfWriter, TakesSmallObjectsApartFinely) {
    // Moves on by one character after each match, so that the next search doesn't find the same
    // place again.
    const auto count = [](const std::string& records, std::string_view wanted) {
        std::size_t found = 0;
        for (std::size_t at = 0; (at = records.find(wanted, at)) != std::string::npos; ++at)
            ++found;
        return found;
    };
    // The square has sides of 1, and 1 / 0.03 = 33.3 spacings fit across it, which gives 34 lines.
    // The lines must neither be thinned out nor be replaced by a fill because they are close
    // together.
    Hatch hatch;
    hatch.htype = HatchType::User;
    hatch.spacing = 0.03;
    hatch.loops = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
    const std::string lines = written(entity_of(Shared<Hatch>(hatch)));
    EXPECT_EQ(count(lines, "0 LINE"), 34u);
    EXPECT_EQ(count(lines, "0 SOLID"), 0u);
    EXPECT_GT(count(written(entity_of(Ellipse{{}, 0.05, 0.03, 0, {}, {}})), "0 VERTEX"), 100u);
}

// Returns a hatch in a square with sides of 1. Other tests rely on its size and spacing: a hatch
// of the type User becomes two lines, and a solid one becomes two triangles. With a `ground`, two
// triangles in that colour are added.
Entity square_hatch(HatchType type, std::optional<Color> ground = {}) {
    Hatch hatch;
    hatch.htype = type;
    hatch.spacing = 0.5;
    hatch.bg = ground;
    hatch.loops = {{{0, 0}, {1, 0}, {1, 1}, {0, 1}}};
    return entity_of(Shared<Hatch>(hatch));
}

/// Returns the types and colours of the records, in their order, such as " POINT:5 LINE".
std::string outline_of(const std::string& records) {
    std::string outline;
    for (const std::string_view group : split(records, '/')) {
        // Just the first group has no blank before its code, so both forms are tested. Removing
        // the "0" but not the blank behind it gives the separator between the records. A record
        // without group 62 has no colour in the outline.
        if (group.starts_with("0 ") || group.starts_with(" 0 ")) outline += trim(group).substr(1);
        if (group.starts_with(" 62 ")) outline += ":" + std::string(trim(group).substr(3));
    }
    return outline;
}

/// The file has no draw orders. Objects that come later in the file lie on top.
TEST(DxfWriter, WritesWhatLiesBelowFirst) {
    Document drawing;
    std::vector<Entity> objects{entity_of(Line{{0, 0}, {1, 1}}),
                                square_hatch(HatchType::User, Color::rgb(250, 5, 0)),
                                square_hatch(HatchType::Solid), entity_of(Point{})};
    // The colours 2 to 5 tell the objects apart in the outline. The ground of the hatch isn't
    // among them: it is close to red and becomes the index 1.
    for (std::size_t i = 0; i < objects.size(); ++i) {
        objects[i].color = Color::aci(static_cast<std::uint16_t>(i + 2));
        drawing.push_entity(objects[i]);
    }
    // The point is now in the drawing twice, first with the usual draw order and then with a lower
    // one. The copy was added last but must be the first record.
    objects[3].dorder = -1;
    drawing.push_entity(objects[3]);
    // Among objects with the same draw order, fills go below lines, although the first line was
    // added before them. The hatch is split for this: its ground is written with the fills and its
    // lines after the solid hatch.
    EXPECT_EQ(outline_of(written(drawing)),
              " POINT:5 SOLID:1 SOLID:1 SOLID:4 SOLID:4 LINE:2 LINE:3 LINE:3 POINT:5");

    Block block;
    block.entities = objects;
    Document with_block;
    with_block.blocks.put("A", Shared<Block>(block));
    with_block.push_entity(objects[0]);
    with_block.push_entity(entity_of(Insert{.name = "A"}));
    // The reference was added after the line but is written before it, because otherwise the fills
    // in the block would cover the line.
    EXPECT_EQ(outline_of(written(with_block)), " INSERT LINE:2");
    const auto has_line_on_top = [&] {
        const std::string file = write_dxf_r12(with_block);
        // The blocks come before the model in the file. So both searches find their first match
        // inside the block, not in the line that is also in the model.
        return file.find("SOLID") < file.find(groups("0 LINE"));
    };
    EXPECT_TRUE(has_line_on_top());
    // With a lower draw order, the line goes below the fills in the block too, so the draw order
    // counts more than the kind of object.
    objects[0].dorder = -1;
    blocks::set_objects(block, objects);
    with_block.blocks.put("A", Shared<Block>(block));
    EXPECT_FALSE(has_line_on_top());
}

/// White fills must not get the colour index 7. Printers show it as black, so the fill would hide
/// the objects that are drawn on it.
TEST(DxfWriter, GivesLightFillsTheIndexThatTheyHaveOnPaper) {
    const Color white = Color::rgb(255, 255, 255);
    const auto in = [](Color color, Entity entity) {
        entity.color = color;
        return entity;
    };
    // The object is passed by value, so the change applies to the copy that is returned.
    const auto see_through = [](Entity entity, double percent) {
        std::get<Shared<Hatch>>(entity.geom).edit().transp = percent;
        return entity;
    };
    Entity gradient = square_hatch(HatchType::Gradient);
    std::get<Shared<Hatch>>(gradient.geom).edit().grad.c1 = Color::rgb(255, 255, 0);
    std::get<Shared<Hatch>>(gradient.geom).edit().grad.c2 = Color::rgb(255, 255, 250);
    Entity on_white_layer = square_hatch(HatchType::Solid);
    on_white_layer.layer = 1;
    Entity faint = entity_of(Solid{{{0, 0}, {1, 0}, {0, 1}}});
    faint.props.set_number("objectTransparency", 80);

    // An index of 7 that the object itself has is kept, while white given as RGB becomes 255,
    // whether it comes from the object or its layer. Transparent fills are mixed with the white of
    // the paper: red at 50% is about (255, 128, 128), which is the index 11. A gradient becomes a
    // single colour between its two ends.
    const std::pair<Entity, const char*> cases[] = {
        {square_hatch(HatchType::Solid), " SOLID SOLID"},
        {in(Color::aci(7), square_hatch(HatchType::Solid)), " SOLID:7 SOLID:7"},
        {in(white, square_hatch(HatchType::Solid)), " SOLID:255 SOLID:255"},
        {on_white_layer, " SOLID:255 SOLID:255"},
        {see_through(square_hatch(HatchType::Solid), 80), " SOLID:254 SOLID:254"},
        {in(Color::aci(1), see_through(square_hatch(HatchType::Solid), 50)), " SOLID:11 SOLID:11"},
        {gradient, " SOLID:51 SOLID:51"},
        {faint, " SOLID:254"},
        {in(white, faint), " SOLID:255"},
    };
    for (const auto& [entity, outline] : cases) {
        Document drawing;
        drawing.layers[1].color = white;
        drawing.push_entity(entity);
        EXPECT_EQ(outline_of(written(drawing)), outline);
    }
    // For the ground of a hatch, even an explicit 7 becomes 255, unlike for a fill with this
    // colour. Otherwise the ground would be printed black under its own lines.
    const std::string ground = written(square_hatch(HatchType::User, Color::aci(7)));
    EXPECT_TRUE(outline_of(ground).starts_with(" SOLID:255 SOLID:255 LINE"));
}

// An object on layer 0 that takes its look from its layer is written with BYBLOCK and colour 0, so
// that it takes the look of the reference. The second point is on another layer and must not get
// these groups, because it looks like that layer wherever the block is placed.
TEST(DxfWriter, LetsObjectsOfBlocksLookLikeTheReference) {
    Block block;
    block.entities = {entity_of(Point{}), entity_of(Point{})};
    block.entities[1].layer = 1;
    Document drawing;
    drawing.blocks.put("A", Shared<Block>(block));
    EXPECT_NE(write_dxf_r12(drawing).find(groups("0 POINT / 8 0 / 6 BYBLOCK / 62 0 / 10 0 / 20 0 / "
                                                 "0 POINT / 8 Defpoints / 10 0 / 20 0 / 0 ENDBLK")),
              std::string::npos);
}

TEST(DxfWriter, WritesAnnotativeObjectsAsTheyShow) {
    Document drawing;
    drawing.settings.set_number("annoScale", 0.01);
    drawing.settings.set_flag("annoAll", false);
    // At a scale of 0.01, a height of 2.5 on paper is 2.5 / 0.01 = 250 units in the drawing. The
    // second text doesn't have the current scale, and `annoAll` is off, so it doesn't show. It is
    // kept in the file with group 60 as invisible, at the same height.
    Entity text = entity_of(Text{.h = 2.5, .s = "Kitchen"});
    text.set_anno_scales(std::vector{0.01});
    drawing.push_entity(text);
    text.set_anno_scales(std::vector{0.02});
    drawing.push_entity(text);
    EXPECT_EQ(written(drawing),
              "0 TEXT / 8 0 / 10 0 / 20 0 / 40 250 / 1 Kitchen / 50 0 / "
              "0 TEXT / 60 1 / 8 0 / 10 0 / 20 0 / 40 250 / 1 Kitchen / 50 0");
}

TEST(DxfWriter, DefinesAllThatTheFileNames) {
    Document drawing;
    // The file has no definition for the first linetype, so the layer falls back to CONTINUOUS.
    // The second one is known, and its name is written as it is defined, in capitals.
    drawing.layers[0].linetype = "Dashdot2";
    drawing.layers[1].linetype = "dAshed";
    drawing.push_entity(entity_of(Insert{.name = "gone"}));
    drawing.push_entity(entity_of(Insert{.name = "Gone"}));
    drawing.push_entity(entity_of(Insert{}));
    const std::string file = write_dxf_r12(drawing);
    EXPECT_NE(file.find(groups("2 0 / 70 0 / 62 7 / 6 CONTINUOUS")), std::string::npos);
    EXPECT_NE(file.find(groups("62 7 / 6 DASHED")), std::string::npos);
    // Both references name a block that doesn't exist. They differ just in case, so a single empty
    // block is enough, and the end of the section right behind it proves that there is no second
    // one. The reference without a name is left out.
    EXPECT_NE(file.find(groups("2 BLOCKS / 0 BLOCK / 8 0 / 2 gone / 70 0 / 10 0 / 20 0 / 3 gone / "
                               "0 ENDBLK / 8 0 / 0 ENDSEC")),
              std::string::npos);
    EXPECT_EQ(outline_of(written(drawing)), " INSERT INSERT");
}

/// Other programs treat "Door" and "DOOR" as the same name. So the writer changes one of them.
TEST(DxfWriter, TellsNamesApartThatDifferOnlyInCase) {
    Document drawing;
    // The lines are 1, 2 and 3 units long. The lengths show after reading which block got which
    // name, so a mix-up of the blocks would be noticed even if all the names were right.
    double size = 1;
    for (const std::string name : {"Door", "DOOR", "door_2"}) {
        Entity line = entity_of(Line{{}, {size++, 0}});
        line.layer = drawing.layer_index_or_add(name);
        drawing.blocks.put(name, Shared<Block>(Block{{line}}));
        Entity reference = entity_of(Insert{.name = name});
        reference.layer = line.layer;
        drawing.push_entity(reference);
    }
    // These are the references to "Door" and "DOOR". A new name must also be used in references
    // inside other blocks, or the second one would show the wrong door.
    Block with_both;
    with_both.entities = {*drawing.entities.at(0), *drawing.entities.at(1)};
    drawing.blocks.put("Wall", Shared<Block>(with_both));

    const Result<Document> read = read_dxf(write_dxf_r12(drawing));
    ASSERT_TRUE(read);
    // "DOOR" collides with "Door", and "DOOR_2" would collide with "door_2", which is in the
    // drawing too. So the next free number is 3. Names that were there first or collide with
    // nothing stay as they are.
    const char* expected[] = {"Door", "DOOR_3", "door_2"};
    for (std::size_t i = 0; i < 3; ++i) {
        const Entity& reference = *read->entities.at(static_cast<EntityIndex>(i));
        EXPECT_EQ(reference.as<Insert>()->name.view(), expected[i]);
        EXPECT_EQ(read->layer_of(reference).name, expected[i]);
        const Entity& line = read->blocks.find(expected[i])->entities.at(0);
        EXPECT_EQ(line.as<Line>()->b.x, static_cast<double>(i + 1));
        EXPECT_EQ(read->layer_of(line).name, expected[i]);
    }
    EXPECT_EQ(read->blocks.find("Wall")->entities.at(1).as<Insert>()->name.view(), "DOOR_3");
}

/// Some programs refuse a whole file if a name contains a character that they don't allow.
TEST(DxfWriter, GivesLayersAndBlocksNamesThatOthersAccept) {
    // An equals sign or a colon becomes "_", and a bar becomes "$0$". "A=B" and "A:B" would both
    // become "A_B", so the second gets a number. The last two names look alike, but one has a
    // hyphen and the other a real minus sign, and both must survive unchanged.
    const std::pair<const char*, const char*> cases[] = {
        {"A=B|Walls", "A_B$0$Walls"}, {"A=B", "A_B"}, {"A:B", "A_B_2"},
        {"a|b|c", "a$0$b$0$c"},       {"-1", "-1"},   {"−1", "−1"}};
    Document drawing;
    for (const auto& [name, written] : cases) {
        drawing.blocks.put(name, Shared<Block>(Block{}));
        Entity reference = entity_of(Insert{.name = name});
        reference.layer = drawing.layer_index_or_add(name);
        drawing.push_entity(reference);
    }
    // The asterisk at the start of a block name must be kept. The drawing has no such block, so
    // the one found after reading is the empty definition that the writer adds for the reference.
    drawing.push_entity(entity_of(Insert{.name = "*A1"}));
    const Result<Document> read = read_dxf(write_dxf_r12(drawing));
    ASSERT_TRUE(read);
    EntityIndex next = 0;
    for (const auto& [name, written] : cases) {
        const Entity& reference = *read->entities.at(next++);
        EXPECT_EQ(reference.as<Insert>()->name.view(), written);
        EXPECT_TRUE(read->blocks.find(written)) << written;
        EXPECT_EQ(read->layer_of(reference).name, written);
    }
    EXPECT_TRUE(read->blocks.find("*A1"));
}

TEST(DxfWriter, ExpandsArraysOfBlocks) {
    Document drawing;
    Block block;
    block.base = {1, 0};
    block.entities.push_back(entity_of(Line{{0, 0}, {1, 1}}));
    drawing.blocks.put("A", Shared<Block>(block));
    // An array of 2 columns at a distance of 10 becomes two plain references, at x = 5 and x = 15.
    Insert insert{.name = "A", .p = {5, 5}};
    insert.arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Rect{2, 1, 10, 0}, {}, {}});
    drawing.push_entity(entity_of(insert));
    EXPECT_EQ(written(drawing),
              "0 INSERT / 8 0 / 2 A / 10 5 / 20 5 / 41 1 / 42 1 / 50 0 / "
              "0 INSERT / 8 0 / 2 A / 10 15 / 20 5 / 41 1 / 42 1 / 50 0");

    // This reference stretches a polar array. In this program, the items are rotated first and then
    // stretched, so the second item becomes 3 times as long. Other programs can't do this. So the
    // file has all items in a block of their own.
    insert.sy = 3;
    insert.arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Polar{.n = 4}, {}, {}});
    Document stretched;
    stretched.blocks.put("A", Shared<Block>(Block{{entity_of(Line{{0, 0}, {2, 0}})}}));
    stretched.push_entity(entity_of(insert));
    // The stretching is already contained in the lines of the new block, so the reference to it
    // has factors of 1. If it kept the factor of 3, the items would be stretched twice.
    EXPECT_EQ(written(stretched), "0 INSERT / 8 0 / 2 A$1 / 10 5 / 20 5 / 41 1 / 42 1 / 50 0");
    const Result<Document> read = read_dxf(write_dxf_r12(stretched));
    ASSERT_TRUE(read);
    const Block& items = *read->blocks.find("A$1");
    ASSERT_EQ(items.entities.size(), 4u);
    // The second of four items is rotated by 90 degrees, which takes (2, 0) to (0, 2). Stretching
    // by 3 then gives (0, 6). In the opposite order, the result would be (0, 2).
    EXPECT_NEAR(distance(items.entities[1].as<Line>()->b, P{0, 6}), 0, 1e-9);

    // Each of these blocks shows the block before it twice, which would give 65,536 lines in the
    // file.
    for (int i = 0; i < 15; ++i) {
        insert.name = std::string(1, static_cast<char>('A' + i));
        insert.arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Polar{.n = 2, .fill = 90}, {}, {}});
        const std::string around(1, static_cast<char>('B' + i));
        stretched.blocks.put(around, Shared<Block>(Block{{entity_of(insert)}}));
    }
    insert.name = "P";
    Document nested;
    nested.blocks = stretched.blocks;
    nested.push_entity(entity_of(insert));
    // Instead of resolving all levels, the writer falls back to one plain reference for each of
    // the two items, so the file stays small.
    EXPECT_EQ(outline_of(written(nested)), " INSERT INSERT") << "nothing so deep is drawn";
}

TEST(DxfWriter, TextsComeBackAsTheyWere) {
    // Texts come back unchanged. Layer names can't contain every character, so some characters
    // become "_".
    const std::pair<std::string, std::string> texts_and_layers[] = {
        {"5° Ø", "5° Ø"},
        {"Ã© é", "Ã© é"},
        {"Łódź €", "Łódź €"},
        {"𝄞", "𝄞"},
        {"\\U+0041 \\P", "_U+0041 _P"},
        {"C:\\Users", "C__Users"},
        {"25 m^2, a^Jb ^", "25 m^2_ a^Jb ^"},
    };
    for (const auto& [text, layer] : texts_and_layers) {
        Document drawing;
        Entity entity = entity_of(Text{.s = text});
        entity.layer = drawing.layer_index_or_add(text);
        drawing.push_entity(entity);
        const std::string file = write_dxf_r12(drawing);
        const Result<Document> read = read_dxf(file);
        ASSERT_TRUE(read);
        EXPECT_EQ(read->entities.at(0)->as<Text>()->s.str(), text);
        EXPECT_EQ(read->layer_of(*read->entities.at(0)).name, layer);
    }
    // The degree sign is written as a single byte, not in UTF-8. A caret is followed by a blank,
    // which marks it as a plain character, because a caret and a letter would stand for a control
    // character. The typographic minus sign becomes a hyphen.
    EXPECT_NE(written(entity_of(Text{.s = "5°"})).find("1 5\xB0"), std::string::npos);
    EXPECT_NE(written(entity_of(Text{.s = "m^2"})).find("1 m^ 2 /"), std::string::npos);
    EXPECT_NE(written(entity_of(Text{.s = "+0.20/−0.10"})).find("+0.20/-0.10"), std::string::npos);
}

TEST(DxfNotice, ListsWhatTheFormatLoses) {
    Document drawing;
    // A layer that isn't plotted is itself a loss to report. All layers are set to plot, so that
    // the plain line gives no message at all.
    for (Layer& layer : drawing.layers) layer.plot = true;
    drawing.push_entity(entity_of(Line{{0, 0}, {1, 1}}));
    EXPECT_FALSE(export_loss_notice(drawing));

    // Each change from here on adds its own part to the message. The true colour, the transparent
    // hatch and the hidden wipeout are in a block without any reference, and they must be reported
    // all the same.
    Document rich = drawing;
    rich.layouts.emplace_back();
    rich.layers[0].kept.set_number("transparency", 0.2);
    rich.layers[1].plot = false;
    Block block;
    block.entities.push_back(entity_of(Ellipse{}));
    block.entities.back().color = Color::rgb(1, 2, 3);
    Hatch see_through;
    see_through.transp = 50;
    block.entities.push_back(entity_of(Shared<Hatch>(see_through)));
    block.entities.push_back(entity_of(Wipeout{}));
    block.entities.back().hidden = Entity::Hidden;
    rich.blocks.put("A", Shared<Block>(block));
    EXPECT_EQ(export_loss_notice(rich).value_or(""),
              "This R12 DXF export exports model space only and omits every layout and viewport. "
              "It also converts advanced objects to basic geometry, so dimensions, hatches and "
              "splines lose their editable definitions. It also drops true colors (they become the "
              "nearest index color), layer plot settings, layer transparency, hatch transparency, "
              "wipeouts (the objects behind them become visible) and object hiding (hidden objects "
              "become visible). Keep a .quvcad copy. Continue?");
}

/// If the layer of a block reference is off, this program hides the whole block. Other programs
/// still show objects of the block that are on other layers. The user must be told.
TEST(DxfNotice, TellsOfHiddenBlocksThatShowInPart) {
    const auto tells = [](std::uint32_t layer_of_line, bool on_sheet, bool frozen) {
        Document drawing;
        for (Layer& layer : drawing.layers) layer.plot = true;
        // A new drawing already has two layers, so this one gets the index 2, which the reference
        // uses below.
        drawing.layers.push_back({.name = "Symbols"});
        drawing.layers.back().on = false;
        drawing.layers.back().frozen = frozen;
        Block block;
        block.entities = {entity_of(Line{{}, {1, 1}})};
        block.entities.back().layer = layer_of_line;
        drawing.blocks.put("A", Shared<Block>(block));
        Entity reference = entity_of(Insert{.name = "A"});
        reference.layer = 2;
        if (on_sheet) {
            drawing.layouts.emplace_back().entities.append(reference);
        } else {
            drawing.push_entity(reference);
        }
        // Looks for the phrase instead of any message, because a drawing with a layout gives a
        // message anyway.
        return export_loss_notice(drawing).value_or("").find("hiding of blocks") !=
               std::string::npos;
    };
    // The line shows elsewhere only in the first case, where it is on a layer that is on. On layer
    // 0 it follows the layer of the reference, and on layer 2 it is off itself. References on a
    // layout aren't exported, and a frozen layer hides the whole block in other programs as well.
    EXPECT_TRUE(tells(1, false, false));
    EXPECT_FALSE(tells(0, false, false));
    EXPECT_FALSE(tells(2, false, false));
    EXPECT_FALSE(tells(1, true, false));
    EXPECT_FALSE(tells(1, false, true));
}

/// This program never draws dashes in polylines with a width. Other programs do, if the polyline
/// has a linetype of its own. The user must be told.
TEST(DxfNotice, TellsOfWidePolylinesWithALinetypeOfTheirOwn) {
    const std::pair<std::uint8_t, bool> cases[] = {
        {linetype::index_from_name("Dashed"), true},
        {linetype::continuous, false},
        {linetype::by_block, false},
        {linetype::by_layer, false},
    };
    for (const auto& [linetype, is_told] : cases) {
        Document drawing;
        for (Layer& layer : drawing.layers) layer.plot = true;
        Entity tick = entity_of(Pline{{{0, 0}, {1, 1}}, {}, false});
        tick.props.set_number("constantWidth", 0.25);
        tick.lt = linetype;
        Block block;
        block.entities = {tick};
        drawing.blocks.put("_ARCHTICK", Shared<Block>(block));
        // The polyline has nothing else that the format loses, so the presence of a message is
        // enough to test. The block has no reference, so its contents are checked on their own.
        EXPECT_EQ(export_loss_notice(drawing).has_value(), is_told) << int{linetype};
    }
}

}  // namespace
}  // namespace quv::io_dxf
