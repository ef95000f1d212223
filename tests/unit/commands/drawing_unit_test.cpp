/*
 * Checks that a drawing still shows the same after its unit changes, although its stored numbers
 * differ. The tests build a drawing, which starts in millimetres unless they set another unit,
 * change it with `convert` and compare it with its earlier state. Shapes are compared as pictures
 * in millimetres, dimensions by the text they show, and whole drawings by the numbers or the text
 * of their JSON form. The last tests go there and back through several units and through undo and
 * redo.
 */
#include "commands/drawing/drawing_unit.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "display/scene/scene.h"
#include "display/tess/tess.h"
#include "formats/native/native.h"
#include "model/blocks/blocks.h"
#include "model/constraints/constraints.h"
#include "model/geographic_location.h"
#include "model/named_views.h"
#include "model/working_drawing.h"

namespace quv::drawing_unit {
namespace {

Entity entity_of(Geom geom, bool annotative = false) {
    Entity entity;
    entity.geom = std::move(geom);
    if (annotative) entity.set_anno_scales(std::vector{0.5});
    return entity;
}

// Measures 800 along the x axis, so a drawing in millimetres shows "800.00", and after a change to
// centimetres "80.00".
Dim dimension() {
    Dim dim;
    dim.b = {800, 0};
    dim.loc = {0, 90};
    return dim;
}

/// What a drawing shows: its bounding box in millimetres, and how many lines and triangles.
struct Picture {
    BBox box;
    std::size_t primitives = 0;
};
Picture picture_of(const Document& drawing) {
    // The factor is the size of one drawing unit in millimetres. It divides the tolerance, so that
    // curves are drawn with the same accuracy of 0.5 mm in each unit, and multiplies the box. In
    // metres it is 1000: the tolerance becomes 0.0005, and an edge at 0.09 is compared as 90.
    const double unit = drawing.unit_factor();
    Scene scene;
    scene.rebuild(drawing, {.fixed_tolerance = 0.5 / unit});
    Picture picture{scene.extents()};
    picture.box = {picture.box.min * unit, picture.box.max * unit};
    for (const SceneChunk& chunk : scene.chunks()) picture.primitives += chunk.primitives();
    return picture;
}
void expect_same(const Picture& before, const Picture& after, const std::string& what) {
    // Two empty pictures would be equal, so a shape that is not drawn at all has to fail here.
    EXPECT_GT(before.box.width(), 0) << what;
    EXPECT_NEAR(distance(before.box.min, after.box.min), 0, 1e-6) << what;
    EXPECT_NEAR(distance(before.box.max, after.box.max), 0, 1e-6) << what;
    // A curve may be drawn with a few lines more. If the scale of a pattern were wrong, there would
    // be many times as many lines.
    EXPECT_NEAR(before.primitives, after.primitives, 1 + before.primitives / 10) << what;
}

// Changes the unit as one step of undo and returns the record of that step. The record is closed
// after the change, because `IsOneStep` restores the states before and after from it. Other tests
// ignore the result.
UndoRecord convert(Document& drawing, const char* unit) {
    UndoRecord step;
    EditContext edit(drawing, step);
    EXPECT_TRUE(set(edit, {.unit = unit}, true));
    step.close(drawing);
    return step;
}

TEST(DrawingUnit, ConvertsEverythingThatTheModelShows) {
    const std::vector<std::vector<P>> loops{{{0, 0}, {90, 0}, {90, 60}, {0, 60}}};
    const std::pair<const char*, Entity> cases[] = {
        {"circle", entity_of(Circle{{100, 20}, 15})},
        {"leader", entity_of(Leader{std::vector<P>{{0, 0}, {40, 60}, {90, 60}}, "Note", 5})},
        {"text", entity_of(Text{.p = {3, 4}, .h = 5, .s = "Hall"})},
        {"annotative text", entity_of(Text{.p = {3, 4}, .h = 5, .s = "Hall"}, true)},
        {"array", entity_of(Insert{.name = "Chair",
                                   .arr = Shared<ArrayDef>(
                                       ArrayDef{ArrayDef::Rect{3, 2, 70, 50}, {5, 6}, {}})})},
        {"polar array", entity_of(Insert{.name = "Chair",
                                         .sx = 2,
                                         .arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Polar{
                                             .n = 5, .rot_items = false, .b = {40, 0}}})})},
        {"array on a path",
         entity_of(Insert{.name = "Chair",
                          .arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Path{
                              .pts = {{0, 0}, {90, 10}, {90, 200}}, .n = 6, .sp = 40}})})},
        {"dimension", entity_of(Shared<Dim>(dimension()))},
        {"annotative dimension", entity_of(Shared<Dim>(dimension()), true)},
        {"pattern in inches", entity_of(Shared<Hatch>(Hatch{{.scale = 2}, loops, "ANSI31"}))},
        {"annotative pattern",
         entity_of(Shared<Hatch>(Hatch{.loops = loops, .pattern = "ANSI31"}), true)},
        {"lines of a user",
         entity_of(Shared<Hatch>(Hatch{{.htype = HatchType::User, .spacing = 4}, loops}))},
    };
    for (const auto& [name, entity] : cases) {
        // Each object is shown in three ways: directly in the model, through a block, and through
        // a block that has the path of an attached drawing. The last two also depend on the base
        // point of the block and the place of the insert. With the base at (3, 4) and the insert
        // at (7, 8), the object is moved by (4, 4) mm, and this has to be so after the change,
        // too.
        for (const char* place : {"", "block", "attached"}) {
            for (const char* unit : {"m", "in"}) {
                Document drawing;
                // The arrays repeat this block. It is there in all cases, so that one loop can
                // serve them all.
                drawing.blocks.put("Chair",
                                   Shared<Block>(Block{{entity_of(Line{{}, {8, 6}})}, {1, 2}}));
                Block block{{entity}, {3, 4}};
                if (place == std::string_view("attached")) block.kept.set_text("xrefPath", "a.dxf");
                drawing.blocks.put("Part", Shared<Block>(std::move(block)));
                drawing.push_entity(*place ? entity_of(Insert{.name = "Part", .p = {7, 8}})
                                           : entity);
                const Picture before = picture_of(drawing);
                convert(drawing, unit);
                expect_same(before, picture_of(drawing), std::string(name) + " " + place);
            }
        }
    }
}

/// A hatch also stores the sizes that it needs after a change of its type. They have to be
/// converted, too.
TEST(DrawingUnit, HatchesMayChangeTheirTypeAfterwards) {
    const auto hatch_of = [](HatchType type) {
        Document drawing;
        const std::vector<P> corners{{0, 0}, {90, 0}, {90, 60}, {0, 60}};
        drawing.push_entity(entity_of(
            Shared<Hatch>(Hatch{{.htype = type, .scale = 2, .spacing = 4}, {corners}, "ANSI31"})));
        return drawing;
    };
    // In each pair, the first type doesn't show the size that the second one needs. The spacing of
    // 4 mm, for example, has to become 0.004 in metres even while the hatch is solid.
    for (const auto& [from, to] : {std::pair(HatchType::User, HatchType::Pattern),
                                   std::pair(HatchType::Pattern, HatchType::User),
                                   std::pair(HatchType::Solid, HatchType::User)}) {
        Document drawing = hatch_of(from);
        convert(drawing, "m");
        // The type is changed only after the conversion. The result is compared with a hatch that
        // had this type from the start and was never converted.
        drawing.entities.edit_all({0}, [type = to](EntityIndex, Entity& entity) {
            std::get<Shared<Hatch>>(entity.geom).edit().htype = type;
        });
        expect_same(picture_of(hatch_of(to)), picture_of(drawing),
                    "type " + std::to_string(int(to)));
    }
}

/// Returns the text that a dimension shows.
std::string text_of(const Document& drawing, const Entity& entity) {
    // Looks up the style in the drawing again on each call, so the text follows settings that a
    // conversion has changed. The entity has to be a dimension.
    const StyleContext styles = StyleContext::from_document(drawing, nullptr);
    return tess::dimension_graphics(*entity.dim(), styles.dim_style(*entity.dim())).text.value();
}

TEST(DrawingUnit, LeavesPaperAsItIs) {
    Document drawing;
    // The tolerances and the suffix would change if this dimension were in the model. On paper,
    // its text has to stay the same to the letter.
    drawing.settings.set(
        "dimStyles",
        Json{{"Standard",
              {{"tolEnabled", true}, {"tolUpper", 0.5}, {"tolLower", 0.5}, {"dimSuffix", " mm"}}}});
    const Hatch hatch{{.scale = 3}, {{{0, 0}, {90, 0}, {90, 60}}}, "ANSI31"};
    const Entity fill = entity_of(Shared<Hatch>(hatch)),
                 measure = entity_of(Shared<Dim>(dimension()));
    const auto for_paper = [](std::vector<Entity> objects) {
        Block block{std::move(objects)};
        blocks::store_paper_flag(block, true);
        return Shared<Block>(std::move(block));
    };
    // The logo is used on paper, inside another paper block and in the model. A change that suits
    // only one of these uses would show on the sheet.
    drawing.blocks.put("Logo", for_paper({fill}));
    drawing.blocks.put("Frame", for_paper({entity_of(Insert{.name = "Logo"}), measure}));
    Block attached{{entity_of(Circle{{1, 2}, 3}), fill}};
    attached.kept.set_text("xrefPath", "plan.dxf");
    drawing.blocks.put("plan", Shared<Block>(attached));
    // The second block has no path of its own but names the attached drawing as its parent. So
    // blocks that came along with an attachment are tested as well as the attachment itself.
    attached.kept.erase("xrefPath");
    attached.kept.set_text("xrefParent", "plan");
    drawing.blocks.put("plan|Room", Shared<Block>(attached));
    drawing.push_entity(entity_of(Insert{.name = "Logo"}));  // the model shows the logo, too
    Layout& layout = drawing.layouts.emplace_back();
    layout.entities = EntityStore::of({entity_of(Insert{.name = "Logo"}), measure,
                                       entity_of(Insert{.name = "Frame", .p = {0, 300}}),
                                       entity_of(Insert{.name = "plan", .p = {50, 80}}),
                                       entity_of(Insert{.name = "plan|Room", .p = {150, 80}})});
    // Opens the sheet anew on each call, so that it shows the drawing as it is after the latest
    // change.
    const auto sheet = [&] { return working_drawing::open_sheet(drawing, drawing.layouts[0]); };
    // Entity 1 is the dimension, the second object of the layout. The sheet that owns it is a
    // temporary object, which lives until `text_of` has returned.
    const auto said = [&] { return text_of(sheet(), *sheet().entity(1)); };

    const Picture before = picture_of(sheet());
    const std::string text = said();
    // Each change starts from the result of the one before, but all are compared with the first
    // picture. Errors that add up would therefore be seen.
    for (const char* unit : {"m", "in", "mm", "m"}) {
        convert(drawing, unit);
        expect_same(before, picture_of(sheet()), unit);
        EXPECT_EQ(said(), text);
    }
}

TEST(DrawingUnit, TolerancesAndAlternateUnitsFollowTheLength) {
    Document drawing;
    // The alternate value is the length times this factor: 800 × 0.04 = 32. In centimetres the
    // length is 80, so the factor has to become 0.4 for the text to show 32.00 again. The
    // tolerance of 5 mm becomes 0.50, like any other length.
    drawing.settings.set("altFactor", 0.04);
    for (const char* flag : {"tolEnabled", "altEnabled"}) drawing.settings.set_flag(flag, true);
    for (const char* side : {"tolUpper", "tolLower"}) drawing.settings.set_number(side, 5);
    drawing.push_entity(entity_of(Shared<Dim>(dimension())));
    EXPECT_EQ(text_of(drawing, *drawing.entity(0)), "800.00 ±5.00\n[32.00]");
    convert(drawing, "cm");
    EXPECT_EQ(text_of(drawing, *drawing.entity(0)), "80.00 ±0.50\n[32.00]");
}

TEST(DrawingUnit, UnitsBehindNumbersGoWithThem) {
    // The measured length replaces "<>". A unit behind it is dropped, since "80.00 mm" would be
    // wrong in centimetres. The word "in" before another word is not a unit, and m² is not a
    // length. Signed tolerances are converted and keep their decimal comma or point, so ±0,5
    // becomes ±0,05, but percentages stay. A text without "<>" doesn't follow the length and is
    // left alone.
    const std::pair<const char*, const char*> cases[] = {
        {"<> mm", "80.00"},
        {"2x <>mm, clear", "2x 80.00, clear"},
        {"<> mm (<> mm)", "80.00 (80.00)"},
        {"<>\" wide", "80.00 wide"},
        {"<> in", "80.00"},
        {"<> in.", "80.00"},
        {"<> in, typ.", "80.00, typ."},
        {"<> in\n[clear]", "80.00\n[clear]"},
        {"<> in Beton", "80.00 in Beton"},
        {"<> m²", "80.00 m²"},
        {"<> ±0,5, 2x", "80.00 ±0,05, 2x"},
        {"<> +.2/-0.3 mm", "80.00 +0.02/-0.03"},
        {"<> 0/-0.3 (<>±1)", "80.00 0/-0.03 (80.00±0.1)"},
        {"<> ±5% A-12", "80.00 ±5% A-12"},
        {"<> mind.", "80.00 mind."},
        {"800 mm", "800 mm"},
    };
    for (const auto& [written, shown] : cases) {
        Document drawing;
        Dim dim = dimension();
        dim.over = written;
        drawing.push_entity(entity_of(Shared<Dim>(dim)));
        convert(drawing, "cm");
        EXPECT_EQ(text_of(drawing, *drawing.entity(0)), shown);
    }
    // The suffix can be stored in the record of a style or in the settings of the whole drawing.
    // It has to go in both cases.
    for (const bool has_record : {false, true}) {
        Document drawing;
        if (has_record)
            drawing.settings.set("dimStyles", Json{{"Standard", {{"dimSuffix", " mm"}}}});
        if (!has_record) drawing.settings.set_text("dimSuffix", " mm");
        drawing.push_entity(entity_of(Shared<Dim>(dimension())));
        convert(drawing, "cm");
        EXPECT_EQ(text_of(drawing, *drawing.entity(0)), "80.00");
    }
}

constexpr const char* some_units[]{"mm", "cm", "m", "in", "ft"};

/// Feet and inches don't depend on the unit of the drawing, so their decimals and tolerances stay.
TEST(DrawingUnit, TextsInFeetAndInchesStay) {
    using Style = UnitFormat::Style;
    // The length is 4.125 inches, or 104.775 mm. Only the format after the change decides: if it
    // writes inches, the tolerances keep their text although the drawing is now in millimetres.
    // With decimals, 1/16 inch becomes 1.5875 and 0.005 inch becomes 0.127, and the three decimals
    // of the length become two.
    const struct {
        Style from, to;
        const char* shown;
    } cases[]{
        {Style::Architectural, Style::Architectural, "4 1/8\" ±1/16\" +0.005/-0"},
        {Style::Engineering, Style::Engineering, "4.125\" ±1/16\" +0.005/-0"},
        {Style::Engineering, Style::Decimal, "104.78 ±1.5875 +0.127/-0"},
        {Style::Decimal, Style::Engineering, "4.125\" ±1/16\" +0.005/-0"},
    };
    for (const auto& c : cases) {
        Document drawing;
        UndoRecord unneeded;
        EditContext edit(drawing, unneeded);
        set(edit, {.unit = "in", .format = c.from}, false);
        edit.set_setting("dimPrec", 3);
        edit.set_setting("dimSuffix", " ±1/16\"");
        Dim dim = dimension();
        dim.b = {4.125, 0};
        dim.over = "<> +0.005/-0";
        drawing.push_entity(entity_of(Shared<Dim>(dim)));
        ASSERT_TRUE(set(edit, {.unit = "mm", .format = c.to}, true));
        EXPECT_EQ(text_of(drawing, *drawing.entity(0)), c.shown);
    }
}

TEST(DrawingUnit, FractionsAreSingleTolerances) {
    // A slash can be part of a fraction or stand between two tolerances. In +1/8"/-1/16" it is
    // both: 1/8 inch gives 3.175 mm, and 1/16 inch gives 1.5875 mm. In +0.1/0.2 the second number
    // has no sign and stays as it was typed. Percentages stay, and so does a tolerance in brackets
    // behind other text.
    const struct {
        const char *from, *to, *written, *shown;
    } cases[]{
        {"in", "mm", " ±1/16\"", " ±1.5875"},
        {"in", "mm", " ±1 1/2\" typ.", " ±38.1 typ."},
        {"in", "mm", " ±1-1/2", " ±38.1"},
        {"in", "mm", " ± 1/16\"", " ± 1.5875"},
        {"in", "mm", " +1/8\"/-1/16\"", " +3.175/-1.5875"},
        {"in", "mm", " +1 -1/2", " +25.4 -12.7"},
        {"in", "mm", " +0.1/0.2", " +2.54/0.2"},
        {"in", "mm", " +1/0", " +25.4/0"},
        {"in", "mm", " ±1/8 %", " ±1/8 %"},
        {"mm", "m", " ±5 %", " ±5 %"},
        {"mm", "m", " BRH (+0.90)", " BRH (+0.90)"},
        {"mm", "in", " H7 (+0.021/0)", " H7 (+0.021/0)"},
        {"mm", "in", " ±0,05", " ±0,0019685"},
    };
    for (const auto& c : cases) {
        for (const bool in_style : {false, true}) {
            Document drawing;
            // This only names the unit and converts nothing, so the dimension is 800 long in
            // whichever unit the case starts with.
            drawing.settings.set("units", Json{{"insertion", c.from}});
            Dim dim = dimension();
            if (in_style) {
                drawing.settings.set_text("dimSuffix", c.written);
            } else {
                dim.over = std::string("<>") + c.written;
            }
            drawing.push_entity(entity_of(Shared<Dim>(dim)));
            convert(drawing, c.to);
            const std::string text = text_of(drawing, *drawing.entity(0));
            // The measured number contains no space, and each written text begins with one. What
            // follows the first space is therefore the converted text alone.
            EXPECT_EQ(text.substr(text.find(' ')), c.shown) << in_style;
        }
    }
}

TEST(DrawingUnit, TypedTolerancesAreTheSameAgainAfterAnotherUnit) {
    for (const char* from : some_units) {
        for (const char* to : some_units) {
            if (from == to) continue;
            Document drawing;
            drawing.settings.set("units", Json{{"insertion", from}});
            Dim dim = dimension();
            dim.over = "<> +0.05/-1.375";
            drawing.push_entity(entity_of(Shared<Dim>(dim)));
            // The second conversion has to give the typed text itself, not just a value close to
            // it. The digits written for the other unit must therefore be enough to find the old
            // number again: 0.05 mm is only about 0.000164 feet.
            for (const char* unit : {to, from}) convert(drawing, unit);
            EXPECT_EQ(drawing.entity(0)->dim()->over, dim.over) << from << ' ' << to;
        }
    }
}

TEST(DrawingUnit, ChosenDecimalsTellNoLessInAnotherUnit) {
    // `decimals` has one digit for each number of decimals before the change, from 0 to 4. The
    // digit is the number of decimals after the change.
    const struct {
        const char *from, *to, *decimals;
    } cases[]{
        {"mm", "cm", "12234"}, {"mm", "m", "33334"},  {"mm", "in", "23334"}, {"mm", "ft", "33334"},
        {"cm", "mm", "01223"}, {"cm", "m", "23334"},  {"cm", "in", "12234"}, {"cm", "ft", "23334"},
        {"m", "mm", "01222"},  {"m", "cm", "01222"},  {"m", "in", "01223"},  {"m", "ft", "01234"},
        {"in", "mm", "01223"}, {"in", "cm", "01234"}, {"in", "m", "23334"},  {"in", "ft", "23334"},
        {"ft", "mm", "01222"}, {"ft", "cm", "01223"}, {"ft", "m", "12234"},  {"ft", "in", "01223"},
    };
    // For millimetres to metres, "33334" means that 0 decimals become 3, because one millimetre is
    // 0.001 m, and that 4 decimals stay 4. The table has a row for each pair of different units in
    // `some_units`.
    for (const auto& c : cases) {
        for (unsigned before = 0; before < 5; ++before) {
            // The decimals may come from the record of the style or from the general settings.
            // Both are read back through the same style.
            for (const bool has_record : {false, true}) {
                Document drawing;
                drawing.settings.set("units", Json{{"insertion", c.from}});
                if (has_record) {
                    drawing.settings.set("dimStyles", Json{{"Standard", {{"dimPrec", before}}}});
                } else {
                    drawing.settings.set_number("dimPrec", before);
                }
                convert(drawing, c.to);
                const StyleContext styles = StyleContext::from_document(drawing, nullptr);
                EXPECT_EQ(styles.dim_style(Dim{.style = "Standard"}).precision,
                          unsigned(c.decimals[before] - '0'))
                    << c.from << ' ' << c.to << ' ' << before;
            }
        }
    }
}

/// A dimension style that is only used on paper keeps its decimals. The current style has no
/// decimals of its own, so it uses those of all lengths.
TEST(DrawingUnit, OtherDecimalsStay) {
    Document drawing;
    drawing.settings.set_text("dimStyle", "Plan");
    drawing.settings.set("dimStyles", Json{{"Plan", Json::object()}, {"Paper", {{"dimPrec", 0}}}});
    Dim on_paper = dimension(), in_plan = dimension();
    on_paper.style = "Paper";
    in_plan.style = "Plan";
    drawing.push_entity(entity_of(Shared<Dim>(in_plan)));
    drawing.layouts.emplace_back().entities = EntityStore::of({entity_of(Shared<Dim>(on_paper))});
    convert(drawing, "m");
    const StyleContext styles = StyleContext::from_document(drawing, nullptr);
    // If this style were treated like one in the model, its 0 decimals would become 3 in metres.
    EXPECT_EQ(styles.dim_style(on_paper).precision, 0U);
    EXPECT_EQ(styles.dim_style(in_plan).precision, UnitFormat().precision);
}

TEST(DrawingUnit, TheFirstDimensionIsAsLargeAsChosenBefore) {
    Document drawing;
    // The drawing has no dimension yet, so the size has to be converted for its own sake: 50 mm
    // are 0.05 m.
    drawing.settings.set_number("dimScale", 50);
    convert(drawing, "m");
    EXPECT_DOUBLE_EQ(*drawing.settings.number("dimScale"), 0.05);
}

// --- there and back -------------------------------------------------------------

/// Returns a drawing with an object of each kind, and with all settings that store a place or a
/// length.
Document one_of_everything() {
    Document drawing;
    const std::vector<P> corners{{1, 2}, {30, 4}, {5, 60}};
    const std::vector<Geom> shapes{
        Line{{1, 2}, {3, 4}},
        Circle{{1, 2}, 3},
        Arc{{1, 2}, 3, 0.5, 2},
        Pline{corners, std::vector<double>{0.3, 0, 0}, true},
        Ellipse{{1, 2}, 5, 3, 0.4},
        Text{.p = {3, 4}, .h = 5, .s = "Hall", .mw = 40},
        Point{{7, 8}},
        Spline{corners},
        Insert{.name = "Door", .p = {7, 8}, .sx = 2, .sy = -2, .rot = 1},
        Insert{.name = "Door",
               .arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Rect{3, 2, 70, 50}, {5, 6}, {}})},
        Shared<Hatch>(Hatch{{.scale = 3, .origin = P{1, 2}}, {corners}, "ANSI31"}),
        Solid{corners},
        Donut{{1, 2}, 3, 4},
        Wipeout{corners},
        Leader{corners, "Note", 3},
        Shared<Dim>(dimension()),
        Shared<Table>(Table{.p = {1, 2}, .rows = {5}, .cols = {9}, .cells = {{"A"}}})};
    for (const Geom& shape : shapes) drawing.push_entity(entity_of(shape));
    drawing.push_entity(entity_of(Text{.p = {3, 4}, .h = 5, .s = "Hall"}, true));
    // The indexes 10 and 15 are the hatch and the dimension in the list above. A shape inserted
    // before them would change what the block contains. In the block, both are tested a second
    // time, behind a base point that has to be converted as well.
    drawing.blocks.put("Door", Shared<Block>(Block{{entity_of(Line{{}, {900, 0}}),
                                                    entity_of(shapes[10]), entity_of(shapes[15])},
                                                   {450, 0}}));
    Layout& layout = drawing.layouts.emplace_back();
    layout.viewports.push_back({.x2 = 100, .y2 = 50, .cx = 30, .cy = 40, .scale = 0.02});
    layout.entities =
        EntityStore::of({entity_of(Insert{.name = "Door"}), entity_of(Shared<Dim>(dimension()))});

    drawing.settings.set(
        "dimStyles",
        Json{{"Standard", {{"tolEnabled", true}, {"tolUpper", 0.3}, {"altFactor", 0.0394}}}});
    drawing.settings.set_number("altFactor", 25.4);
    // This record is dropped at the end, so the preparation is not part of the step that a test
    // undoes later.
    UndoRecord step;
    EditContext edit(drawing, step);
    set(edit, {}, false);
    GeographicLocation{52, 13, {700, 800}}.save_to_drawing(edit);
    named_views::put(edit, "All", {{0, 0}, {40, 30}, {}});
    named_views::put(edit, "Leaf", {{0, 0}, {900, 30}, "Door"});
    return drawing;
}

/// Appends all numbers in a JSON value to a list.
void add_numbers(const Json& value, std::vector<double>& numbers) {
    // Goes through objects and arrays in the order of their members. Two drawings with the same
    // structure therefore give lists in which the same index means the same stored number.
    if (value.is_number()) numbers.push_back(value.get<double>());
    if (!value.is_structured()) return;
    for (const auto& [key, member] : value.items()) add_numbers(member, numbers);
}
std::vector<double> numbers_of(const Document& drawing) {
    std::vector<double> numbers;
    // Uses the saved form of the drawing, so a new field that is saved as a number is compared
    // without any change here.
    add_numbers(json_parse(io_json::write_drawing(drawing)), numbers);
    return numbers;
}

TEST(DrawingUnit, ThereAndBackEveryNumberIsWhatItWas) {
    const Document drawn = one_of_everything();
    const std::vector<double> before = numbers_of(drawn);
    // Each way ends in millimetres, the unit in which the drawing was made. Otherwise the numbers
    // could not be compared.
    const std::vector<std::vector<const char*>> ways{
        {"m", "mm"}, {"in", "mm"}, {"m", "in", "mm"}, {"in", "km", "ft", "mm"}};
    for (const auto& way : ways) {
        Document drawing = drawn;
        for (const char* unit : way) convert(drawing, unit);
        const std::vector<double> after = numbers_of(drawing);
        // A number that was added or lost would shift all later pairs, so the test stops here
        // before it compares any.
        ASSERT_EQ(after.size(), before.size());
        for (std::size_t i = 0; i < before.size(); ++i) {
            // The tolerance grows with the value: about 1e-9 near zero, and about 9e-7 for 900.
            EXPECT_NEAR(after[i], before[i], 1e-9 * (1 + std::abs(before[i])))
                << way[0] << ' ' << i;
        }
    }
}

TEST(DrawingUnit, IsOneStep) {
    Document drawing = one_of_everything();
    const std::string before = io_json::write_drawing(drawing);
    const UndoRecord step = convert(drawing, "m");
    const std::string after = io_json::write_drawing(drawing);
    // Undo has to bring back exactly the same text, without the small tolerance that a conversion
    // back is allowed. The one record has to serve for undo and then for redo.
    restore(drawing, step, Half::Before);
    EXPECT_EQ(io_json::write_drawing(drawing), before);
    restore(drawing, step, Half::After);
    EXPECT_EQ(io_json::write_drawing(drawing), after);
}

}  // namespace
}  // namespace quv::drawing_unit
