/*
 * Inserts sheets of the drawing `from` into the drawing `here` and checks what comes along with
 * them: blocks, layers, viewports and the cells of title blocks. The tests fill both drawings,
 * call insert_layouts() with the indexes of the wanted sheets, and read the result from `here`.
 * Where `from` is set to metres, lengths of the model must grow by 1000 on the way, while things
 * drawn for paper keep their size.
 */
#include "commands/layouts/insert_layouts.h"

#include <gtest/gtest.h>

#include "base/json.h"
#include "model/blocks/blocks.h"
#include "model/layouts/layout.h"
#include "model/layouts/title_block.h"

namespace quv::commands {
namespace {

Geom reference(std::string_view block) { return Insert{.name = block}; }

// The flag decides about units: a block for paper keeps its numbers, so "Same" is equal in both
// drawings though one is in metres, whereas the numbers of a block of the model are converted.
void add_block(Document& doc, std::string_view name, Geom content, bool for_paper = true) {
    Block block;
    blocks::store_paper_flag(block, for_paper);
    block.entities.push_back(Entity{.geom = std::move(content)});
    doc.blocks.put(name, Shared(std::move(block)));
}

void add_sheet(Document& doc, std::string_view name, std::initializer_list<std::string_view> blocks,
               std::uint32_t layer) {
    // This reference holds only until the next sheet is added, as the sheets may then move in
    // memory.
    Layout& sheet = doc.layouts.emplace_back();
    sheet.name = name;
    sheet.viewports.push_back({.cx = 3, .scale = 20});  // 20 mm of paper per metre: 1:50
    for (const std::string_view block : blocks) {
        sheet.entities.append(Entity{.geom = reference(block), .layer = layer});
    }
}

// Expects nothing but block references on the sheet, since the result of as<Insert>() is used
// unchecked.
std::vector<std::string> blocks_on(const Layout& sheet) {
    std::vector<std::string> names;
    sheet.entities.for_each([&](EntityIndex, const Entity& entity) {
        names.push_back(entity.as<Insert>()->name.str());
    });
    return names;
}

TEST(InsertLayouts, SharesWhatIsEqualAndLeavesTheRestAlone) {
    Document here, from;
    for (Document* doc : {&here, &from}) {
        add_block(*doc, "Same", Line{{0, 0}, {1, 0}});
        add_block(*doc, "Outer", reference("Inner"));
    }
    // "Outer" reads the same in both drawings, but it shows an "Inner" that differs. Both blocks
    // therefore need new names, which makes the two renamed blocks below.
    add_block(here, "Inner", Circle{{}, 1});
    add_block(from, "Inner", Circle{{}, 2});
    add_block(from, "New", Circle{{}, 3});
    // The shared layer "Doors" has another index in each drawing, so objects must find it by name.
    // "walls" and "Walls" count as two layers, while the sheets "PLAN" and "Plan" clash, and the
    // new one becomes "Plan (2)".
    here.layers.emplace_back().name = "walls";
    here.layers.emplace_back().name = "Doors";
    from.layers.emplace_back().name = "Doors";
    from.layers.emplace_back().name = "Walls";
    from.settings.set("units", Json{{"insertion", "m"}});
    add_sheet(here, "PLAN", {}, 0);
    const auto doors = static_cast<std::uint32_t>(from.layers.size() - 2);
    // No drawing has the block "Missing"; its reference has to come through under the same name.
    add_sheet(from, "Plan", {"Same", "Outer", "New", "Missing"}, doors);
    add_sheet(from, "Detail", {"Outer", "New"}, doors + 1);

    UndoRecord record;
    EditContext edit(here, record);
    const InsertedLayouts inserted = insert_layouts(edit, from, {0, 1});

    EXPECT_EQ(inserted.layouts, 2U);
    EXPECT_EQ(inserted.renamed_blocks, 2U);
    ASSERT_EQ(here.layouts.size(), 3U);
    const Layout &plan = here.layouts[1], &detail = here.layouts[2];
    EXPECT_EQ(plan.name, "Plan (2)");
    EXPECT_EQ(blocks_on(plan),
              (std::vector<std::string>{"Same", "Outer$template1", "New", "Missing"}));
    EXPECT_EQ(blocks_on(detail), (std::vector<std::string>{"Outer$template1", "New"}));
    EXPECT_EQ(here.blocks.find("Outer$template1")->entities[0].as<Insert>()->name.view(),
              "Inner$template1");
    EXPECT_EQ(here.layer_of(*plan.entities.at(0)).name, "Doors");
    EXPECT_EQ(here.layer_of(*detail.entities.at(0)).name, "Walls");
    // The 3 metres become 3000, and the scale has to shrink by the same factor, from 20 to 0.02,
    // to remain 1:50.
    EXPECT_DOUBLE_EQ(plan.viewports[0].cx, 3000);
    EXPECT_EQ(layout::scale_label(plan.viewports[0].scale), "1:50");

    // The record is closed before it is used to go back. Afterwards the added sheets, blocks and
    // the layer "Walls" must be gone.
    record.close(here);
    restore(here, record, Half::Before);
    EXPECT_EQ(here.layouts.size(), 1U);
    EXPECT_EQ(here.blocks.size(), 3U);
    EXPECT_EQ(here.layers.back().name, "Doors");
}

TEST(InsertLayouts, BringADetailOfTheModelOnce) {
    Document here, from;
    from.settings.set("units", Json{{"insertion", "m"}});
    from.settings.set("dimStyles", Json{{"Standard", {{"dimTxt", 4}}}});
    Dim width{.b = {0.9, 0}, .loc = {0, 1}, .style = SharedText("Standard")};
    add_block(from, "Door", Shared<Dim>(width), false);
    add_sheet(from, "Plan", {"Door"}, 0);
    add_sheet(from, "Detail", {"Door"}, 0);
    UndoRecord record;
    EditContext edit(here, record);
    insert_layouts(edit, from, {0, 1});
    // This adds a third sheet, at index 2, whose reference must use the "Door" that the first call
    // brought.
    insert_layouts(edit, from, {0});
    EXPECT_EQ(here.blocks.size(), 1u);
    EXPECT_DOUBLE_EQ(here.blocks.find("Door")->entities[0].dim()->b.x, 900);
    // The contents of the door have grown by 1000, from 0.9 to 900, so its reference on paper
    // shrinks by 1000 to look as before.
    EXPECT_DOUBLE_EQ(here.layouts[2].entities.at(0)->as<Insert>()->sx, 0.001);
}

TEST(InsertLayouts, LetTitleBlocksTellOfTheirNewDrawing) {
    Document here, from;
    here.name = "House";
    from.name = "Office A3";
    const auto add_sheet = [](Document& drawing) {
        drawing.layouts.push_back(layout::new_layout("Plan", drawing, {}));
        return &drawing.layouts.back();
    };
    // Overwrites the cells whose field begins with `only`; the empty default matches the cells of
    // all fields.
    const auto write = [](Layout& sheet, std::string_view text, std::string_view only = {}) {
        const auto is_meant = [&](const Entity& entity) {
            return entity.props.has("field") && entity.props.text("field")->starts_with(only);
        };
        sheet.entities.edit_all(
            sheet.entities.indices_where(is_meant),
            [&](EntityIndex, Entity& cell) { std::get<Text>(cell.geom).s = text; });
    };
    add_sheet(here);
    // The first sheet gets just an old date, and the second gets other words in all its cells. The
    // update below must renew the date but leave the words alone.
    write(*add_sheet(from), "2001-02-03", "date");
    write(*add_sheet(from), "as drawn");

    UndoRecord record;
    EditContext edit(here, record);
    insert_layouts(edit, from, {0, 1});
    layout::update_cells(here.layouts, here);
    const auto cells = [](const Layout& sheet) {
        std::vector<std::string> texts;
        sheet.entities.for_each([&](EntityIndex, const Entity& entity) {
            if (entity.props.has("field")) texts.push_back(entity.as<Text>()->s.str());
        });
        return texts;
    };
    // The date comes from a sheet that the same call has updated, so the test needs no clock of
    // its own.
    const std::string today = cells(here.layouts[0])[3];
    EXPECT_EQ(cells(here.layouts[1]),
              (std::vector<std::string>{"House", "Plan (2)", "1:1", today}));
    EXPECT_EQ(cells(here.layouts[2]), std::vector<std::string>(4, "as drawn"));
}

}  // namespace
}  // namespace quv::commands
