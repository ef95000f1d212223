#include "model/layout.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "model/array_values.h"
#include "model/plot_set.h"
#include "model/working_drawing.h"

namespace quv {
namespace {

using working_drawing::edited_blocks;

Geom line_at(double x) { return Line{{x, 0}, {x, 1}}; }

/// The x of every line on a sheet, in order.
std::vector<double> places(const std::vector<Entity>& entities) {
    std::vector<double> xs;
    for (const Entity& entity : entities) xs.push_back(entity.as<Line>()->a.x);
    return xs;
}

TEST(Layout, ScaleLabels) {
    const std::vector<std::pair<double, std::string>> cases{
        {0.0200000001, "1:50"}, {0.021, "1:47.62"}, {0.4, "1:2.5"},   {3, "3:1"},
        {2.5, "2.5:1"},         {100, "100:1"},     {0.001, "1:1000"}};
    for (const auto& [scale, label] : cases) EXPECT_EQ(layout::scale_label(scale), label);
}

TEST(Layout, NewSheetsHaveAFittedViewport) {
    Document doc;
    layout::default_layouts(doc);
    layout::default_layouts(doc);
    ASSERT_EQ(doc.layouts.size(), 2U);
    EXPECT_TRUE(doc.layouts[1].entities.empty());
    const Viewport& viewport = doc.layouts[0].viewports[0];
    EXPECT_DOUBLE_EQ(viewport.scale, 0.92 * 163.9 / 297);
    EXPECT_EQ(viewport.cx, 210);
    EXPECT_TRUE(viewport.fit);

    Layout empty = layout::new_layout("Sheet", "House", {});
    EXPECT_EQ(empty.viewports[0].scale, 1);
    EXPECT_FALSE(empty.viewports[0].fit);
    EXPECT_EQ(empty.entities.size(), 13U);

    layout::set_field_text(empty.entities, "sheet", "Renamed");
    EXPECT_EQ(empty.entities[8].as<Text>()->s, std::string_view("Renamed"));
    empty.entities.insert(empty.entities.begin(), Entity{.geom = line_at(3)});
    empty.paper = "A4";
    empty.landscape = false;
    layout::refresh_title_block(empty, "House");
    ASSERT_EQ(empty.entities.size(), 14U);
    EXPECT_EQ(empty.entities[0].as<Pline>()->pts[2], (P{200, 287}));
    EXPECT_EQ(places({empty.entities.back()}), std::vector<double>{3});
}

/// A drawing with one sheet that is being edited, as the program handles it.
struct OpenSheet {
    Document drawing;
    Document sheet;
    UndoStack drawing_steps, sheet_steps;

    OpenSheet() {
        drawing.layouts.resize(1);
        for (int x = 0; x < 4; ++x) {
            drawing.layouts[0].entities.push_back(Entity{.geom = line_at(x)});
        }
        sheet = working_drawing::open_layout(drawing, 0);
    }
    static void step(Document& doc, UndoStack& steps,
                     const std::function<void(EditContext&)>& change) {
        UndoRecord record;
        EditContext context(doc, record);
        change(context);
        record.close(doc);
        steps.push(std::move(record));
    }
    void on_sheet(const std::function<void(EditContext&)>& change) {
        step(sheet, sheet_steps, change);
    }
    void leave() {
        working_drawing::restore_from(drawing, sheet, 0);
        working_drawing::take_steps(drawing_steps, std::move(sheet_steps), sheet.entities, 0);
    }
    std::vector<double> sheet_places() const { return places(drawing.layouts[0].entities); }
};

TEST(WorkingDrawing, StepsOfASheetAreUndoneFromTheModel) {
    OpenSheet open;
    std::vector<std::vector<double>> states{{0, 1, 2, 3}};
    const auto edit = [&](const std::function<void(EditContext&)>& change) {
        open.on_sheet(change);
        Document merged = open.drawing;
        working_drawing::restore_from(merged, open.sheet, 0);
        states.push_back(places(merged.layouts[0].entities));
    };
    edit([](EditContext& e) { e.add_new_entity(line_at(9)); });
    edit([](EditContext& e) { e.erase_entity(1); });
    edit([](EditContext& e) { e.set_geom(2, line_at(7)); });
    edit([](EditContext& e) { e.erase_entity(e.add_new_entity(line_at(8))); });
    edit([](EditContext& e) {
        e.erase_entity(0);
        e.erase_entity(3);
        e.replace_entity(1, e.new_entity(line_at(5)));
    });
    edit([](EditContext& e) { e.layers_mut().emplace_back().name = "Paper"; });
    EXPECT_EQ(states.back(), (std::vector<double>{5, 7, 9}));

    // Two steps are undone on the sheet already, the others after it is left.
    for (int i = 0; i < 2; ++i) {
        open.sheet_steps.redo.push_back(std::move(open.sheet_steps.undo.back()));
        open.sheet_steps.undo.pop_back();
        restore(open.sheet, open.sheet_steps.redo.back(), Half::Before);
    }
    open.leave();
    UndoStack& steps = open.drawing_steps;
    ASSERT_EQ(steps.undo.size(), 4U);
    ASSERT_EQ(steps.redo.size(), 2U);
    for (std::size_t i = 4; i-- > 0;) {
        steps.redo.push_back(std::move(steps.undo.back()));
        steps.undo.pop_back();
        EXPECT_TRUE(restore(open.drawing, steps.redo.back(), Half::Before).layouts);
        EXPECT_EQ(open.sheet_places(), states[i]) << "undoing " << i;
    }
    for (std::size_t i = 1; i < states.size(); ++i) {
        restore(open.drawing, steps.redo.back(), Half::After);
        steps.redo.pop_back();
        EXPECT_EQ(open.sheet_places(), states[i]) << "redoing " << i;
    }
    EXPECT_EQ(open.drawing.layers.back().name, "Paper");
}

TEST(WorkingDrawing, AStepOnASheetForgetsWhatWasUndoneBefore) {
    OpenSheet open;
    OpenSheet::step(open.drawing, open.drawing_steps, [](EditContext& e) { e.layers_mut(); });
    std::swap(open.drawing_steps.undo, open.drawing_steps.redo);
    working_drawing::take_steps(open.drawing_steps, {}, open.sheet.entities, 0);
    EXPECT_EQ(open.drawing_steps.redo.size(), 1U);
    open.on_sheet([](EditContext& e) { e.add_new_entity(line_at(9)); });
    open.leave();
    EXPECT_TRUE(open.drawing_steps.redo.empty());
}

TEST(WorkingDrawing, SheetEntitiesGetIdsOfTheirOwn) {
    OpenSheet open;
    open.drawing.next_id = 50;
    open.drawing.layouts[0].entities[3].id = 70;
    open.sheet = working_drawing::open_layout(open.drawing, 0);
    std::set<std::uint64_t> ids;
    open.sheet.entities.for_each([&](EntityIndex, const Entity& e) { ids.insert(e.id); });
    EXPECT_EQ(ids, (std::set<std::uint64_t>{70, 71, 72, 73}));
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
    for (const std::string_view name : {"Knob", "Frame", "House", "Door"}) {
        edit.add_new_entity(Insert{.name = name});
    }
    const working_drawing::EditedBlocks edited = edited_blocks(drawing, editor, "Door");
    EXPECT_EQ(edited.left_out, 3U);
    const Block& saved = *edited.blocks.find("Door");
    ASSERT_EQ(saved.entities.size(), 2U);
    // The line goes on covering the knob, though a definition knows no draw orders.
    EXPECT_TRUE(saved.entities[0].as<Insert>() && saved.entities[1].as<Line>());
    EXPECT_EQ(saved.entities[1].dorder, 0);
    EXPECT_EQ(saved.base, door.base);
    EXPECT_EQ(saved.kept, door.kept);
    EXPECT_TRUE(edited.blocks.find("Knob") && edited.blocks.find("Frame"));

    drawing.blocks.erase("Door");
    const Document snapshot = working_drawing::snapshot_document(drawing, editor, "Door");
    EXPECT_EQ(snapshot.blocks.find("Door")->base, P{});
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
    EXPECT_EQ((P{grid[5].dx, grid[5].dy}), (P{15, 6}));
    EXPECT_EQ(placed(array_kind::Rect{huge, huge, 1, 1}).size(), 20'000U);
    EXPECT_EQ(placed(array_kind::Rect{0, huge, 1, 1}).size(), 0U);
    EXPECT_EQ(placed(array_kind::Polar{.n = 0}).size(), 0U);

    EXPECT_DOUBLE_EQ(placed(array_kind::Polar{.n = 6, .fill = 360})[5].angle, 300 * pi / 180);
    EXPECT_DOUBLE_EQ(placed(array_kind::Polar{.n = 6, .fill = 180})[5].angle, pi);
    const auto upright = placed(array_kind::Polar{.n = 4, .rot_items = false, .b = {10, 0}});
    EXPECT_NEAR(upright[1].dx, -10, 1e-12);
    EXPECT_NEAR(upright[1].dy, 10, 1e-12);
    EXPECT_EQ(upright[1].angle, 0);

    array_kind::Path along{.pts = {{0, 0}, {60, 0}, {60, 40}}, .n = 10, .sp = 15};
    const auto spaced = placed(along);
    ASSERT_EQ(spaced.size(), 7U);
    EXPECT_EQ((P{spaced[5].dx, spaced[5].dy}), (P{60, 15}));
    EXPECT_DOUBLE_EQ(spaced[5].angle, pi / 2);
    along.n = huge;
    along.sp = 0;
    EXPECT_EQ(placed(along).size(), 20'000U);

    const std::vector<P> square{{0, 0}, {10, 0}, {10, 10}, {0, 10}, {0, 0}};
    const auto corners =
        placed(array_kind::Path{.pts = square, .closed = true, .n = 4, .divide = true});
    ASSERT_EQ(corners.size(), 4U);
    EXPECT_EQ((P{corners[3].dx, corners[3].dy}), (P{0, 10}));
    EXPECT_EQ(placed(array_kind::Path{.n = 0}).size(), 1U);
}

TEST(ArrayDef, TakesTypedValuesWithinItsLimits) {
    using namespace array_values;
    ArrayDef grid{ArrayDef::Rect{4, 3, 15, 6}};
    EXPECT_TRUE(set_columns(grid, 1e30) && set_rows(grid, 200) && set_rows(grid, -5));
    EXPECT_EQ(std::get<ArrayDef::Rect>(grid.k).cols, 6666u);
    EXPECT_EQ(std::get<ArrayDef::Rect>(grid.k).rows, 1u);
    EXPECT_FALSE(set_items(grid, 5));

    ArrayDef ring{ArrayDef::Polar{.n = 6, .fill = -360}};
    const std::pair<double, double> cases[]{
        {30, -150}, {60, -360}, {-20, -100}, {100, -360}, {1, -5}};
    for (const auto [between, fill] : cases) {
        EXPECT_TRUE(set_angle_between(ring, between));
        EXPECT_EQ(std::get<ArrayDef::Polar>(ring.k).fill, fill) << between;
    }
    EXPECT_FALSE(set_angle_between(ring, 0) || set_filled_angle(ring, 0));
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
    EXPECT_EQ(sheet_size(sheet), (std::pair<double, double>(100, 200)));
    EXPECT_EQ(paper_named("a4").name, "Letter");
}

}  // namespace
}  // namespace quv
