/*
 * Checks layouts with their title blocks and viewports, the documents in which a sheet or a block
 * is edited, and the items of arrays. A sheet or block is opened as a document of its own, changed
 * there and carried back; the tests check what must survive this, such as draw order, base point,
 * units and the view of a viewport. The array tests cover both the placement of items and the
 * setters for typed values, which share a limit of 20,000 items.
 */
#include "model/layouts/layout.h"
#include "model/blocks/blocks.h"

#include <gtest/gtest.h>

#include "base/fonts/fonts.h"
#include "base/json.h"
#include "model/blocks/array_values.h"
#include "model/layouts/plot_set.h"
#include "model/layouts/title_block.h"
#include "model/working_drawing.h"

namespace quv {
namespace {

using working_drawing::edited_blocks;

Geom line_at(double x) { return Line{{x, 0}, {x, 1}}; }

/// Returns the x coordinates of all lines on a layout, in the order of their indices.
std::vector<double> places(const EntityStore& entities) {
    std::vector<double> xs;
    entities.for_each([&](EntityIndex, const Entity& entity) {
        if (const Line* line = entity.as<Line>()) xs.push_back(line->a.x);
    });
    return xs;
}

TEST(Layout, ScaleLabels) {
    // The side that isn't 1 is rounded to two decimals: 1 / 0.021 = 47.619… is shown as 1:47.62.
    // This also hides small errors, so 0.0200000001 is still 1:50. Scales above 1 have the number
    // in front.
    const std::vector<std::pair<double, std::string>> cases{
        {0.0200000001, "1:50"}, {0.021, "1:47.62"}, {0.4, "1:2.5"},   {3, "3:1"},
        {2.5, "2.5:1"},         {100, "100:1"},     {0.001, "1:1000"}};
    for (const auto& [scale, label] : cases) EXPECT_EQ(layout::scale_label(scale), label);
}

TEST(Layout, NewSheetsHaveAFittedViewport) {
    Document doc;
    layout::default_layouts(doc);
    // The second call must find the layouts of the first and add none.
    layout::default_layouts(doc);
    ASSERT_EQ(doc.layouts.size(), 2U);
    EXPECT_EQ(doc.layouts[1].entities.live_count(), 0U);
    const Viewport& viewport = doc.layouts[0].viewports[0];
    // The height decides here: 163.9 of paper for 297 units, times 0.92 for a margin, is about
    // 0.508.
    EXPECT_DOUBLE_EQ(viewport.scale, 0.92 * 163.9 / 297);
    EXPECT_EQ(viewport.cx, 210);
    EXPECT_TRUE(viewport.fit);

    Layout empty = layout::new_layout("Sheet", doc, {});
    // An empty box leaves nothing to fit, so the scale is 1, but the viewport keeps its `fit`
    // flag.
    EXPECT_EQ(empty.viewports[0].scale, 1);
    EXPECT_TRUE(empty.viewports[0].fit);
    EXPECT_EQ(empty.entities.live_count(), 13U);
}

/// Returns the text of the title block's cell for `field`, such as "scale". If several cells have
/// this field, their texts are joined.
std::string field_text(const Layout& sheet, std::string_view field) {
    std::string shown;
    sheet.entities.for_each([&](EntityIndex, const Entity& entity) {
        // An entity with a matching field has to be a Text, as the pointer isn't tested.
        if (entity.props.text("field") == field) shown += entity.as<Text>()->s.view();
    });
    return shown;
}

TEST(Layout, TitleBlocksFollowPaperAndScale) {
    Document drawing;
    drawing.name = "House";
    drawing.settings.set("units", Json{{"insertion", "m"}});
    drawing.layouts.push_back(layout::new_layout("Plan", drawing, BBox::around({0, 0}, {1, 1})));
    Layout& sheet = drawing.layouts[0];
    sheet.entities.append(Entity{.geom = line_at(3)});
    sheet.entities.put(4, std::nullopt);
    // The title block takes slots 0 to 12 and the line slot 13. With slot 4 empty, 13 entities get
    // the ids 5 to 17, and 18 is the next free one.
    EXPECT_EQ(layout::give_missing_ids(sheet, 5), 18U);

    // The drawing is in metres, so 20 mm of paper per unit is 20 / 1000, or 1:50.
    layout::set_view(sheet.viewports[0], {{5, 5}, 20});
    EXPECT_TRUE(layout::update_cells(drawing.layouts, drawing));
    // Nothing has changed since the first call, so the second must report no update.
    EXPECT_FALSE(layout::update_cells(drawing.layouts, drawing));
    EXPECT_EQ(field_text(sheet, "scale"), "1:50");
    sheet.paper = "A4";
    sheet.landscape = false;
    layout::refresh_title_block(sheet, drawing);
    // The title block is complete again: 13 parts, including the one erased from slot 4, and the
    // user's line beside them.
    EXPECT_EQ(sheet.entities.live_count(), 14U);
    // A4 upright is 210 × 297, and the frame lies 10 inside its edges. Its id must still be the 5
    // given above.
    EXPECT_EQ(sheet.entities.at(0)->as<Pline>()->pts[2], (P{200, 287}));
    EXPECT_EQ(sheet.entities.at(0)->id, 5U);
    EXPECT_EQ(field_text(sheet, "scale") + field_text(sheet, "name"), "1:50House");
}

TEST(Layout, LongNamesStayWithinTheTitleBlock) {
    Document drawing;
    drawing.layouts.push_back(layout::new_layout("Section 9 of the house", drawing, {}));
    Layout& sheet = drawing.layouts[0];
    const auto rename = [&](std::string_view name) {
        sheet.name = name;
        layout::update_cells(drawing.layouts, drawing);
    };
    const auto name = [&] {
        Text found;
        sheet.entities.for_each([&](EntityIndex, const Entity& entity) {
            if (entity.props.text("field") == "sheet") found = *entity.as<Text>();
        });
        return found;
    };
    const auto right_edge = [&] {
        // Measures the name at the height of its own text, so a name made smaller to fit passes.
        const Text text = name();
        return text.p.x + fonts::line_width(fonts::default_family, text.s.view(), text.h);
    };
    const double next_cell = 10 + 0.65 * 259.4;
    EXPECT_LT(right_edge(), next_cell);
    // A short name must get the height 5 even after a long one, so the height has to be worked out
    // for each name afresh.
    rename("Plan");
    EXPECT_EQ(name().h, 5);
    rename("Section 10 of the house");
    EXPECT_LT(right_edge(), next_cell);
}

/// UNDO must find the layout on which an edit was made, even if the layouts are in another order
/// now. It must not change the views of viewports.
TEST(Layout, StepsFindTheirSheetAndLeaveViewsAlone) {
    Document drawing;
    layout::default_layouts(drawing);
    // Makes one undo step. With a sheet number, the change runs on the opened sheet, and only its
    // entities are written back; without one, it runs on a copy that then replaces the drawing.
    // The number must be that of layouts[1], because this index is used both to open the sheet and
    // to write it back.
    const auto step = [&](std::optional<LayoutNumber> sheet, const auto& change) {
        UndoRecord record{.sheet = sheet};
        Document on = sheet ? working_drawing::open_sheet(drawing, drawing.layouts[1]) : drawing;
        EditContext edit(on, record);
        change(edit);
        record.close(on);
        sheet ? void(drawing.layouts[1].entities = on.entities) : void(drawing = on);
        return record;
    };
    const UndoRecord drawn = step(drawing.layouts[1].number, [](EditContext& edit) {
        for (const double x : {1, 2}) edit.add_new_entity(line_at(x));
    });
    const UndoRecord moved = step({}, [](EditContext& edit) {
        // From here on the sheet with the two lines stands first, and the one that gets locked
        // second.
        std::swap(edit.layouts_mut()[0], edit.layouts_mut()[1]);
        edit.layouts_mut()[1].viewports[0].locked = true;
    });
    EXPECT_EQ(places(drawing.layouts[0].entities), (std::vector<double>{1, 2}));
    // Set directly on the drawing, outside both steps, so neither record knows of this view.
    layout::set_view(drawing.layouts[1].viewports[0], {{7, 8}, 0.5});

    restore(drawing, moved, Half::Before);
    // Panning in a viewport makes no undo step, so UNDO must not take it back.
    EXPECT_EQ(drawing.layouts[0].viewports[0].cx, 7);
    EXPECT_FALSE(drawing.layouts[0].viewports[0].locked);
    // The sheet is back at index 1 by now. The record finds it by its number and empties it again.
    restore(drawing, drawn, Half::Before);
    EXPECT_EQ(drawing.layouts[1].entities.size(), 0U);
    // Steps are redone in the order in which they were made, the reverse of the undo above.
    restore(drawing, drawn, Half::After);
    restore(drawing, moved, Half::After);
    EXPECT_EQ(places(drawing.layouts[0].entities), (std::vector<double>{1, 2}));
    EXPECT_EQ(drawing.layouts[1].viewports[0].cx, 7);
}

TEST(WorkingDrawing, ABlockTakesItsNewPartsWithIt) {
    Document drawing;
    Block door;
    door.base = {1, 2};
    door.kept.set_text("note", "kept");
    door.entities.push_back(Entity{.geom = line_at(1), .dorder = 4});
    drawing.blocks.put("Door", Shared<Block>(door));
    drawing.blocks.put("House", Shared<Block>(Block{{Entity{.geom = Insert{.name = "Door"}}}}));
    EXPECT_FALSE(working_drawing::open_block(drawing, "Window"));

    Document editor = *working_drawing::open_block(drawing, "Door");
    UndoRecord record;
    EditContext edit(editor, record);
    edit.put_block("Knob", Block{{Entity{.geom = line_at(2)}}});
    edit.put_block("Frame", Block{{Entity{.geom = Insert{.name = "Door"}}}});
    // The new parts of Door: only Knob can stay. Frame and House both insert Door, and Door would
    // insert itself.
    for (const std::string_view name : {"Knob", "Frame", "House", "Door"}) {
        edit.add_new_entity(Insert{.name = name});
    }
    const working_drawing::EditedBlocks edited = edited_blocks(drawing, editor, "Door");
    // Frame, House and Door are left out, since each would make Door contain itself. What remains
    // is the line and the insert of Knob.
    EXPECT_EQ(edited.left_out, 3U);
    const Block& saved = *edited.blocks.find("Door");
    ASSERT_EQ(saved.entities.size(), 2U);
    // In the block editor, the line was above the knob. It must still be above the knob in the
    // block.
    EXPECT_TRUE(saved.entities[0].as<Insert>() && saved.entities[1].as<Line>());
    EXPECT_EQ(saved.entities[1].dorder, 4);
    EXPECT_EQ(saved.base, door.base);
    EXPECT_EQ(saved.kept.text("note"), "kept");
    // Blocks made in the editor reach the drawing even if their insert was left out, as happened
    // to Frame.
    EXPECT_TRUE(edited.blocks.find("Knob") && edited.blocks.find("Frame"));

    drawing.blocks.erase("Door");
    // The drawing has lost the block while its editor is open. The snapshot must still contain it,
    // but its base point is gone and falls back to P{}.
    const Document snapshot = working_drawing::snapshot_document(drawing, editor, "Door");
    EXPECT_EQ(snapshot.blocks.find("Door")->base, P{});
}

TEST(WorkingDrawing, ABlockStaysAsItIsWhenNothingIsChanged) {
    Document drawing;
    Entity line{.geom = line_at(1)}, cover{.geom = Wipeout{{{0, 0}, {2, 0}, {2, 2}}}};
    cover.dorder = 1;
    drawing.blocks.put("Door", Shared<Block>(Block{{line, cover}}));
    Document editor = *working_drawing::open_block(drawing, "Door");
    // Line and wipeout must come back in the same order and with the same values, or the blocks
    // would no longer be the same.
    EXPECT_TRUE(edited_blocks(drawing, editor, "Door").blocks.same(drawing.blocks));
}

/// A block that is made on a layout, such as a north arrow, is in millimetres. So the block editor
/// must also use millimetres for it, not the metres of the drawing.
TEST(WorkingDrawing, WhatWasMadeOnASheetIsEditedInMillimetres) {
    Document drawing;
    drawing.settings.set("units", Json{{"insertion", "m"}});
    const Document sheet = working_drawing::open_sheet(drawing, drawing.layouts.emplace_back());
    // `as_const` gives both pointers the same type; without it, the list in braces would have no
    // common type.
    for (const Document* place : {&std::as_const(drawing), &sheet}) {
        drawing.blocks.put("Arrow", Shared<Block>(blocks::made_in(*place)));
        // Placing the block in the model must not change the unit of the block.
        drawing.push_entity({.geom = Insert{.name = "Arrow"}});
        const Document editor = *working_drawing::open_block(drawing, "Arrow");
        // One metre is 1000 mm, so a block made in the model has the factor 1000, and one made on
        // the sheet 1.
        EXPECT_EQ(editor.unit_factor(), place == &sheet ? 1 : 1000);
        // A block made inside the editor takes the unit of the block being edited.
        const Block inner = blocks::made_in(editor);
        EXPECT_EQ(drawing.unit_factor(inner), editor.unit_factor());
    }
}

TEST(ArrayDef, PlacesItems) {
    const auto placed = [](auto kind) {
        ArrayDef array;
        array.k = std::move(kind);
        return array.placements();
    };
    constexpr std::uint64_t huge = ~std::uint64_t{0};
    const auto grid = placed(array_kind::Rect{4, 3, 15, 6});
    ASSERT_EQ(grid.size(), 12U);
    // Items run row by row: with 4 columns, item 5 = 1 × 4 + 1 is in the second column of the
    // second row.
    EXPECT_EQ((P{grid[5].dx, grid[5].dy}), (P{15, 6}));
    // In 64 bits, huge × huge wraps around to 1, so the limit can't be applied to the plain
    // product. Below, 0 columns must give no items, however many rows there are.
    EXPECT_EQ(placed(array_kind::Rect{huge, huge, 1, 1}).size(), 20'000U);
    EXPECT_EQ(placed(array_kind::Rect{0, huge, 1, 1}).size(), 0U);
    EXPECT_EQ(placed(array_kind::Polar{.n = 0}).size(), 0U);

    // In a full turn the last item mustn't fall on the first, so the step is 360 / 6 = 60 and item
    // 5 is at 300°. A part of a turn has items at both ends: 180 / 5 = 36, and item 5 is at 180°.
    EXPECT_DOUBLE_EQ(placed(array_kind::Polar{.n = 6, .fill = 360})[5].angle, 300 * pi / 180);
    EXPECT_DOUBLE_EQ(placed(array_kind::Polar{.n = 6, .fill = 180})[5].angle, pi);
    const auto upright = placed(array_kind::Polar{.n = 4, .rot_items = false, .b = {10, 0}});
    // A quarter turn takes (10, 0) to (0, 10), so item 1 moves by (-10, 10). Without `rot_items`,
    // it isn't turned itself.
    EXPECT_NEAR(upright[1].dx, -10, 1e-12);
    EXPECT_NEAR(upright[1].dy, 10, 1e-12);
    EXPECT_EQ(upright[1].angle, 0);

    array_kind::Path along{.pts = {{0, 0}, {60, 0}, {60, 40}}, .n = 10, .sp = 15};
    const auto spaced = placed(along);
    // The path is 100 long, so at a distance of 15 only the items at 0, 15, … 90 fit, 7 of the 10
    // wanted. Item 5 is at 75, which is 15 up the second side.
    ASSERT_EQ(spaced.size(), 7U);
    EXPECT_EQ((P{spaced[5].dx, spaced[5].dy}), (P{60, 15}));
    EXPECT_DOUBLE_EQ(spaced[5].angle, pi / 2);
    // If vertices of the path coincide, exactly or nearly, the items must still have the right
    // directions.
    const std::vector<P> start{{0, 0}, {0, 0}, {0, 1e-9}, {60, 0}, {60, -1e-9}, {60, 40}};
    const auto doubled = placed(array_kind::Path{.pts = start, .n = 10, .sp = 15});
    ASSERT_EQ(doubled.size(), 7U);
    for (std::size_t i = 0; i < 7; ++i) EXPECT_NEAR(doubled[i].angle, spaced[i].angle, 1e-9) << i;
    along.n = huge;
    along.sp = 0;
    // At distance 0 the items never reach the end of the path, so only the limit of 20,000 holds.
    EXPECT_EQ(placed(along).size(), 20'000U);

    const std::vector<P> square{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}};
    // Dividing a closed path of length 40 by 4 gives steps of 10, so there is one item on each
    // corner and none twice at the start.
    const auto corners =
        placed(array_kind::Path{.pts = square, .closed = true, .n = 4, .divide = true});
    ASSERT_EQ(corners.size(), 4U);
    EXPECT_EQ((P{corners[3].dx, corners[3].dy}), (P{0, 10}));
    // Unlike a grid or a ring, a path array keeps one item even with a count of 0 and no points.
    EXPECT_EQ(placed(array_kind::Path{.n = 0}).size(), 1U);
}

TEST(ArrayDef, TakesTypedValuesWithinItsLimits) {
    using namespace array_values;
    ArrayDef grid{ArrayDef::Rect{4, 3, 15, 6}};
    // With 3 rows, 20,000 items allow 20000 / 3 = 6666 columns. The 200 rows must then not take
    // columns away, and a negative number of rows becomes 1.
    EXPECT_TRUE(set_columns(grid, 1e30) && set_rows(grid, 200) && set_rows(grid, -5));
    EXPECT_EQ(std::get<ArrayDef::Rect>(grid.k).cols, 6666u);
    EXPECT_EQ(std::get<ArrayDef::Rect>(grid.k).rows, 1u);
    // A grid has rows and columns but no single number of items, so this is refused.
    EXPECT_FALSE(set_items(grid, 5));

    ArrayDef ring{ArrayDef::Polar{.n = 6, .fill = -360}};
    auto& polar = std::get<ArrayDef::Polar>(ring.k);
    struct Case {
        double between;
        std::uint64_t items;
        double fill;
    };
    // The user has chosen six items. If a full turn has no room for six at an angle, there are
    // fewer.
    const Case cases[]{{30, 6, 150},  {60, 6, 360}, {-20, 6, -100}, {100, 4, 300},
                       {400, 1, 360}, {-1, 6, -5},  {72, 5, 360},   {51.43, 6, 257.15}};
    for (const Case& c : cases) {
        EXPECT_TRUE(set_angle_between(ring, c.between));
        EXPECT_EQ(polar.n, c.items) << c.between;
        EXPECT_NEAR(polar.fill, c.fill, 1e-9) << c.between;
    }
    EXPECT_TRUE(set_items(ring, 7));
    EXPECT_EQ(polar.fill, 360);  // 7 × 51.43° is nearly 360°, so a full turn is meant
    EXPECT_FALSE(set_angle_between(ring, 0) || set_filled_angle(ring, 0));

    polar.fill = 90;  // as in a file of a program that doesn't store typed angles
    // The fill no longer matches the angle typed before. That angle must be ignored now, as 2 ×
    // 51.43 would turn the 90 into 102.86.
    EXPECT_TRUE(set_items(ring, 3));
    EXPECT_EQ(polar.fill, 90);
}

TEST(ArrayDef, KeepsReachingTheEndOfItsPath) {
    using namespace array_values;
    const std::vector<P> square{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}};
    struct Case {
        bool closed;
        std::uint64_t items;
        double before, after;
        std::size_t shown;
    };
    // The path is 40 long. If the items reach its end, they must still do so at the new distance:
    // 5 at 10 become 40 / 5 + 1 = 9, or 8 on a closed path, where the end is the start. Three at
    // 15 count as well, since a fourth at 45 wouldn't fit; at 7 there is room for 6. Four at 10
    // stop at 30, short of the end, so they stay four.
    const Case cases[]{{false, 5, 10, 5, 9},   {false, 4, 10, 5, 4}, {true, 4, 10, 5, 8},
                       {true, 5, 10, 5, 8},    {true, 3, 10, 5, 3},  {false, 9, 10, 5, 9},
                       {false, 5, 10, 100, 1}, {false, 3, 15, 7, 6}};
    for (const Case& c : cases) {
        ArrayDef array{ArrayDef::Path{square, c.closed, c.items, c.before}};
        EXPECT_TRUE(set_path_distance(array, c.after));
        EXPECT_EQ(array.item_count(), c.shown) << c.items << " " << c.before;
    }
    // The user has chosen 4 items, which don't fill the path. Their number must stay when the
    // distance changes, even if 4 items would fill the path at one of the distances.
    ArrayDef array{ArrayDef::Path{square, false, 5, 10}};
    // At 13 the items are at 0, 13, 26 and 39, and a fifth would be past 40. So the path looks
    // filled, though only by chance.
    EXPECT_TRUE(set_items(array, 4) && set_path_distance(array, 13));
    EXPECT_TRUE(set_path_distance(array, 5));
    EXPECT_EQ(array.item_count(), 4u);
}

TEST(PlotSet, StartsFromTheActiveLayout) {
    Layout sheet;
    sheet.paper = "A3";
    sheet.landscape = false;
    const PlotSet set = PlotSet::initial(PlotFormat::Png, &sheet);
    EXPECT_EQ(set.area, PlotArea::Layout);
    EXPECT_EQ(set.paper, "A3");
    EXPECT_FALSE(set.landscape);
    EXPECT_EQ(sheet_size(sheet), (std::pair<double, double>(297, 420)));
    sheet.landscape = true;
    EXPECT_EQ(sheet_size(sheet), (std::pair<double, double>(420, 297)));
    sheet.custom_size = {100, 200};
    // The custom size wins over paper and orientation, and is given as it stands: 100 × 200 isn't
    // turned although `landscape` is set.
    EXPECT_EQ(sheet_size(sheet), (std::pair<double, double>(100, 200)));
    // Paper names must match in their capitals too: "a4" isn't found as "A4" and gives Letter.
    EXPECT_EQ(paper_named("a4").name, "Letter");
}

}  // namespace
}  // namespace quv
