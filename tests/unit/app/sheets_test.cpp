#include "app/sheets/sheets.h"

#include <gtest/gtest.h>

#include "app/dialogs/dialogs.h"
#include "app/dialogs/style_editors.h"
#include "app/drawings/block_editor.h"
#include "app/drawings/steps.h"
#include "app/layers/layer_edits.h"
#include "app/plotting/publish.h"
#include "app/pointer/pointer.h"
#include "app/sheets/annotation_scale.h"
#include "app/sheets/layout_tabs.h"
#include "app/sheets/page_setup.h"
#include "app/sheets/viewport_clip.h"
#include "app/sheets/viewport_editing.h"
#include "model/blocks/blocks.h"
#include "typing.h"

namespace quv {
namespace {

struct Sheets : testing::Test {
    Typing t;
    Drawing& drawing = t.app.drawing();
    Document& model = drawing.model.doc;

    void show(std::size_t place) { sheets::activate_layout(t.app, model.layouts[place].number); }
    void draw(std::string_view from, std::string_view to) { t.type({"L", from, to, ""}); }
    /// Returns how many objects and layers the drawing has: "model 2, sheets 1 0, layers 3".
    std::string holds() const {
        std::string text = "model " + std::to_string(model.entities.live_count()) + ", sheets";
        for (const Layout& layout : model.layouts) {
            text += " " + std::to_string(layout.entities.live_count());
        }
        return text + ", layers " + std::to_string(model.layers.size());
    }
};

TEST_F(Sheets, HaveOneListOfStepsWithTheirDrawing) {
    std::vector<std::string> states{holds()};
    const auto note = [&] { states.push_back(holds()); };
    draw("0,0", "10,0"), note();
    show(1);
    draw("0,0", "20,0"), note();
    t.app.edit("Layers",
               [](EditContext& edit) { edit.layers_mut().emplace_back().name = "Paper"; });
    note();
    sheets::enter_active_viewport(t.app);
    draw("0,5", "10,5"), note();
    sheets::leave_viewport(t.app);
    draw("0,5", "20,5"), note();
    EXPECT_EQ(states.back(), "model 2, sheets 0 2, layers 3");
    EXPECT_EQ(t.doc().entities.live_count(), 2u);

    // UNDO on the layout takes back edits of the layout and edits in its viewport, the last edit
    // first.
    for (std::size_t i = states.size() - 1; i-- > 0;) {
        steps::undo(t.app);
        EXPECT_EQ(holds(), states[i]);
        EXPECT_EQ(drawing.shown_layout(), 1u);
    }
    EXPECT_EQ(t.doc().layers.size(), 2u);
    sheets::activate_layout(t.app, {});
    for (std::size_t i = 1; i < states.size(); ++i) {
        steps::redo(t.app);
        EXPECT_EQ(holds(), states[i]);
    }
}

/// When the paper or the model changes, the program fits the viewport again. But the viewport keeps
/// its scale if the user has drawn marks over the plan, since they belong to places in the plan.
/// This also holds for a block of marks. A block with a frame around the plan doesn't count,
/// although some of its objects reach into the plan.
TEST_F(Sheets, KeepAPlanBelowMarksInABlock) {
    const Entity mark{.geom = Circle{{150, 100}, 10}}, line{.geom = Line{{20, 45}, {90, 45}}};
    const Entity frame{.geom = Pline{{P{5, 5}, P{274, 5}, P{274, 211}, P{5, 211}}, {}, true}};
    draw("0,0", "12000,8400");
    for (const auto& [contents, stays] : {std::pair(std::vector{mark, line}, true),
                                          std::pair(std::vector{frame, mark, line}, false)}) {
        t.type({"LAYOUT", "New", ""});
        t.app.edit("Block", [&](EditContext& edit) {
            Block block = blocks::made_in(t.doc());
            block.entities = contents;
            edit.put_block("Marks", std::move(block));
            edit.add_new_entity(Insert{.name = "Marks"});
        });
        const LayoutNumber shown = drawing.current_layout()->number;
        const auto scale = [&] { return drawing.current_layout()->viewports.front().scale; };
        const double before = scale();
        page_setup::apply(t.app, {shown, "A3", true});
        EXPECT_EQ(scale() == before, stays);
        draw("0,0", "500,500");
        sheets::activate_layout(t.app, {});
        draw("0,0", "24000,8400");
        sheets::activate_layout(t.app, shown);
        EXPECT_EQ(scale() == before, stays);
    }
}

TEST_F(Sheets, CloseWhenTheirLayoutIsUndone) {
    t.app.edit_drawing("Layout", [&](EditContext& edit) {
        edit.add_layout(layout::new_layout("Detail", model, {}));
    });
    show(2);
    sheets::enter_active_viewport(t.app);
    t.app.space().view.zoom_by(2);
    steps::undo(t.app);
    EXPECT_FALSE(drawing.current_layout());
    EXPECT_EQ(&t.app.space(), &drawing.model);
    EXPECT_FALSE(model.viewport_anno_scale);
    steps::redo(t.app);
    ASSERT_EQ(model.layouts.size(), 3u);
    EXPECT_FALSE(drawing.current_layout());
    EXPECT_DOUBLE_EQ(model.layouts[2].viewports[0].scale, 2);
}

/// If a layout is deleted while a command works there, the command ends. Otherwise, it would
/// continue with objects of the model that happen to have the same indices.
TEST_F(Sheets, EndWhatRunsOnThemWhenTheyAreDeleted) {
    draw("0,0", "10,0");
    show(0);
    draw("50,50", "60,50");
    t.type({"M"});
    t.app.feed(Picks{0});
    layout_tabs::remove(t.app, model.layouts[0].number);
    EXPECT_FALSE(t.app.active);
    show(0);
    t.type({"VPSCALE", "100,100"});
    layout_tabs::remove(t.app, model.layouts[0].number);
    EXPECT_FALSE(t.app.active);
}

TEST_F(Sheets, RefuseAnEmptyName) {
    const std::string before = model.layouts[0].name;
    layout_tabs::rename(t.app, model.layouts[0].number, "");
    EXPECT_EQ(model.layouts[0].name, before);
    EXPECT_EQ(t.app.log.back().tone, Tone::Refusal);
}

/// The first viewport of a layout is always zoomed to the whole model, even when the model grows.
/// This ends once the user has drawn notes on the layout or has chosen a scale.
TEST_F(Sheets, ShowTheWholeModelUntilSomebodyHasDrawnOnThem) {
    using Lines = std::vector<std::string_view>;
    const Lines house{"L", "0,0", "40,20", ""}, plan{"LAYOUT", "New", "Plan"},
        note{"C", "90,90", "4"}, lock{"VPSCALE", "100,100", "Lock"},
        fit{"VPSCALE", "100,100", "Fit"}, chosen{"VPSCALE", "100,100", "1:1"};
    const struct {
        std::vector<Lines> typed;
        bool shows_all;
    } cases[]{
        {{}, true},
        {{plan}, true},
        {{house, plan}, true},
        {{{"PO", "5,5", ""}, plan}, true},
        // A note that was drawn before the house can't refer to a place in the house.
        {{{"LAYOUT", "Set", "Layout2"}, note}, true},
        {{plan, note}, true},
        {{house, plan, note}, false},
        {{house, plan, note, {"UNDO"}}, true},
        {{house, plan, note, fit}, false},
        {{{"PO", "5,5", ""}, plan, note}, true},
        {{plan, lock}, false},
        {{plan, chosen}, false},
        {{house, plan, chosen, fit}, true},
        {{house, plan, {"MSPACE", "Z", "2x", "PSPACE"}}, false},
    };
    for (const auto& [typed, shows_all] : cases) {
        SCOPED_TRACE(&shows_all - &cases[0].shows_all);
        Typing t;
        for (const Lines& lines : typed) {
            for (const std::string_view line : lines) t.type({line});
        }
        t.type({"MODEL", "REC", "-1000,-500", "3000,1500"});
        const Drawing& drawing = t.app.drawing();
        const LayoutNumber sheet = drawing.model.doc.layouts.back().number;
        const auto view = [&] {
            return layout::view_of(drawing.model.doc.layouts.back().viewports[0]);
        };
        const std::uint64_t changes = drawing.changes;
        publish::open_dialog(t.app);
        const layout::ViewportView printed = view();
        EXPECT_EQ(printed.center == P(1000, 500), shows_all);
        t.app.dialogs.take<PublishDialog>();
        sheets::activate_layout(t.app, sheet);
        EXPECT_EQ(view(), printed);
        EXPECT_EQ(drawing.changes, changes) << "looking is no work on the drawing";
    }
}

TEST_F(Sheets, TakeTheViewOfTheirViewportAlong) {
    show(0);
    const View paper = t.app.space().view;
    sheets::viewport_edit_enter(t.app, 0);
    const Viewport before = *drawing.edited_viewport();
    sheets::leave_viewport(t.app);
    EXPECT_EQ(model.layouts[0].viewports[0], before);
    EXPECT_FALSE(drawing.has_unsaved_changes());

    sheets::viewport_edit_enter(t.app, 0);
    t.app.space().view.zoom_by(2);
    const P seen = t.app.space().view.screen_to_world({100, 100});
    EXPECT_NEAR(drawing.snapshot().layouts[0].viewports[0].scale, 2 * before.scale, 1e-9);
    sheets::leave_viewport(t.app);
    const Viewport& after = model.layouts[0].viewports[0];
    EXPECT_NEAR(after.scale, 2 * before.scale, 1e-9);
    EXPECT_TRUE(drawing.has_unsaved_changes());
    EXPECT_EQ(t.app.space().view, paper);
    const P again = sheets::through_viewport(after, paper).screen_to_world({100, 100});
    EXPECT_NEAR(distance(seen, again), 0, 1e-6);
}

TEST_F(Sheets, TakeTheWholeCanvasOfTiles) {
    show(0);
    const View alone = t.app.space().view;
    sheets::activate_layout(t.app, {});
    View& tile = t.app.space().view;
    tile.whole_canvas = std::exchange(tile.canvas, {1, 1, 399, 299});
    show(0);
    EXPECT_EQ(t.app.space().view, alone);
}

TEST_F(Sheets, ShowTheirPaperWithTheExtents) {
    show(0);
    const View whole = t.app.space().view;
    t.app.space().view.zoom_by(20);
    t.type({"ZOOM", "Extents"});
    EXPECT_EQ(t.app.space().view, whole) << "a sheet without objects";
    draw("0,0", "1000,0");
    t.type({"ZOOM", "Extents"});
    EXPECT_TRUE(t.app.space().view.visible().contains(BBox::around({0, 0}, {1000, 215})));
}

/// Zooming in a viewport makes no undo step. After UNDO of an earlier step, the title block must
/// still show the new scale.
TEST_F(Sheets, TellTheScaleToWhichTheirViewportWasZoomed) {
    t.app.edit_drawing("Layout", [&](EditContext& edit) {
        edit.add_layout(layout::new_layout("Plan", model, BBox::around({0, 0}, {100, 50})));
    });
    show(2);
    const auto scale_texts = [&] {
        return model.layouts[2].entities.indices_where(
            [](const Entity& entity) { return entity.props.text("field") == "scale"; });
    };
    t.app.edit("Erase", [&](EditContext& edit) { edit.erase_entities(scale_texts()); });
    sheets::enter_active_viewport(t.app);
    t.app.space().view.zoom_by(2);
    layout_tabs::copy(t.app, model.layouts[2].number);
    EXPECT_EQ(model.layouts[3].viewports, model.layouts[2].viewports);
    sheets::leave_viewport(t.app);
    EXPECT_EQ(model.layouts[3].viewports, model.layouts[2].viewports);

    steps::undo(t.app);
    steps::undo(t.app);
    ASSERT_EQ(scale_texts().size(), 1u);
    EXPECT_EQ(model.layouts[2].entities.at(scale_texts()[0])->as<Text>()->s.str(),
              layout::scale_label(model.layouts[2].viewports[0].scale));
}

/// The scale of a viewport is chosen with the button for the annotation scale. Like zooming, this
/// makes no undo step. UNDO of an earlier step must keep the chosen scale.
TEST_F(Sheets, KeepAChosenScaleWhenAnEarlierStepIsUndone) {
    t.type({"LAYOUT", "New", "Plan", "MVIEW", "20,50", "90,90"});
    sheets::viewport_edit_enter(t.app, 0);
    annotate::viewport_anno_scale(t.app, 1);
    sheets::leave_viewport(t.app);
    steps::undo(t.app);
    ASSERT_EQ(model.layouts[2].viewports.size(), 1u);
    sheets::activate_layout(t.app, {});
    draw("0,0", "4000,2000");
    show(2);
    EXPECT_EQ(model.layouts[2].viewports[0].scale, 1);
}

/// While the user works in a viewport, its frame shows only a part of the model. Around the frame,
/// the canvas shows the layout, so objects of the model can't be picked there.
TEST_F(Sheets, LetOnlyWhatTheFrameShowsBePicked) {
    draw("100,100", "200,100");
    draw("100,-30", "200,-30");
    drawing.model.doc.layouts[0].viewports[0].fit = false;  // shows only one of the two lines
    show(0);
    sheets::enter_or_leave_viewport(t.app, {5, 5});
    EXPECT_FALSE(drawing.in_viewport()) << "beside the viewport";
    sheets::enter_or_leave_viewport(t.app, {140, 120});
    ASSERT_TRUE(drawing.in_viewport());

    const auto point_at = [&](P at) -> const Cursor& {
        t.app.cursor->pointer = t.app.space().view.world_to_screen(at);
        pointer::follow(t.app);
        return *t.app.cursor;
    };
    EXPECT_EQ(point_at({150, 100}).hovered, 0u);
    EXPECT_FALSE(point_at({150, -30}).hovered);
    pointer::select_in_window(t.app, {300, 200}, {50, -100}, false);
    EXPECT_EQ(t.app.space().selection.indices(), Picks{0});
    t.type({"L"});
    EXPECT_TRUE(point_at({100.5, 100}).point.snapped_to_object());
    EXPECT_FALSE(point_at({100.5, -30}).point.snapped_to_object());
    t.app.cancel();

    // Zooming in the viewport leaves its frame in the same place on the screen.
    t.app.space().view.zoom_at(t.app.space().view.world_to_screen({150, 100}), 0.5);
    EXPECT_TRUE(drawing.has_unsaved_changes());
    EXPECT_EQ(point_at({150, -30}).hovered, 1u);
    EXPECT_FALSE(sheets::enter_or_leave_viewport(t.app, {150, -30}));
    EXPECT_TRUE(sheets::enter_or_leave_viewport(t.app, {150, -300}));
    EXPECT_TRUE(drawing.on_paper());
}

TEST_F(Sheets, FreezeLayersInOneViewport) {
    t.app.edit("Layers", [](EditContext& edit) {
        edit.layers_mut().emplace_back().name = "Walls";
        edit.layers_mut().insert(edit.layers_mut().begin() + 1, Layer{.name = "Spare"});
    });
    EXPECT_FALSE(layers::active_viewport(drawing));
    show(1);
    const auto frozen = [&] { return layers::active_viewport(drawing)->frozen_layers; };
    layers::freeze_in_viewport(t.app, {3}, true);
    layers::freeze_in_viewport(t.app, {1, 3}, true);
    EXPECT_EQ(frozen(), (std::vector<std::string>{"Walls", "Spare"}));
    EXPECT_TRUE(model.layouts[0].viewports[0].frozen_layers.empty());
    layers::freeze_in_viewport(t.app, {1, 3}, false);
    EXPECT_TRUE(frozen().empty());

    // Freezing a layer in the open viewport hides its objects at once. The objects stay hidden when
    // another layer is deleted, which changes the number of their layer.
    sheets::enter_active_viewport(t.app);
    EXPECT_TRUE(layers::draw_on(t.app, 3));
    draw("0,0", "10,0");
    t.app.space().selection.set({0});
    EXPECT_TRUE(layers::draw_on(t.app, 0));
    layers::freeze_in_viewport(t.app, {3}, true);
    EXPECT_FALSE(model.is_visible(*model.entity(0)));
    EXPECT_TRUE(t.app.space().selection.empty());
    layers::erase(t.app, {1});
    ASSERT_EQ(model.layers.size(), 3u);
    EXPECT_FALSE(model.is_visible(*model.entity(0)));
    sheets::leave_viewport(t.app);
    EXPECT_TRUE(model.is_visible(*model.entity(0)));
    while (!drawing.steps.undo.empty() && drawing.steps.undo.back().label != "VP freeze") {
        steps::undo(t.app);
    }
    steps::undo(t.app);
    EXPECT_TRUE(frozen().empty());
}

/// Commands that zoom in a viewport fit the wanted area into the frame of the viewport.
TEST_F(Sheets, ZoomWithinTheFrameOfAViewport) {
    draw("0,0", "100,50");
    t.app.edit_drawing("Frame", [](EditContext& edit) {
        Viewport& corner = edit.layouts_mut()[0].viewports[0];
        corner.x1 = 200, corner.x2 = 250, corner.y1 = 150, corner.y2 = 190;
    });
    show(0);
    sheets::enter_active_viewport(t.app);
    const auto seen = [&] { return sheets::edited_clip(drawing)->box; };
    t.type({"Z", "E", "VIEW", "S", "All"});
    const BBox all = seen();
    EXPECT_NEAR(distance(all.center(), {50, 25}), 0, 1e-4);
    EXPECT_NEAR(all.width(), 100 / 0.9, 1e-4);
    t.type({"Z", "2x"});
    EXPECT_NEAR(distance(seen().center(), {50, 25}), 0, 1e-4);
    t.app.space().view.pan(500, 100);
    t.type({"VIEW", "R", "All"});
    EXPECT_NEAR(distance(seen().min, all.min), 0, 1e-4);
    t.type({"MODEL", "VIEW", "R", "All"});
    EXPECT_NEAR(t.app.space().view.visible().height(), all.height(), 1e-4);
}

/// PURGE and AUDIT work on the whole drawing, and UNDO takes them back from any layout.
TEST_F(Sheets, AreCheckedTogetherWithTheModel) {
    t.app.edit("Layers", [](EditContext& edit) {
        for (const char* name : {"Unused", "Walls"}) edit.layers_mut().emplace_back().name = name;
        edit.set_current_layer(3);
        edit.add_new_entity(Line{{5, 5}, {5, 5}});
        edit.put_block("Door", Block{});
    });
    show(0);
    draw("0,0", "10,0");
    t.type({"PURGE", "All"});
    EXPECT_EQ((t.app.log.end() - 4)->text, "PURGE checks the model and every layout.");
    EXPECT_EQ(t.last_line(), "Purged 1 block and 1 layer.");
    EXPECT_EQ(t.doc().layer_of(*t.doc().entity(0)).name, "Walls");
    EXPECT_EQ(holds(), "model 1, sheets 1 0, layers 3");
    sheets::enter_active_viewport(t.app);
    t.type({"AUDIT", "Yes"});
    EXPECT_EQ(holds(), "model 0, sheets 1 0, layers 3");
    sheets::activate_layout(t.app, {});
    steps::undo(t.app);
    steps::undo(t.app);
    EXPECT_EQ(holds(), "model 1, sheets 1 0, layers 4");
    EXPECT_EQ(model.layer_of(*model.layouts[0].entities.at(0)).name, "Walls");
    show(0);
    steps::redo(t.app);
    EXPECT_EQ(t.doc().layer_of(*t.doc().entity(0)).name, "Walls");
    EXPECT_EQ(t.doc().layers.size(), 3u);
}

/// The user edits a block while working in a viewport. Closing the block editor must lead back to
/// this viewport.
TEST_F(Sheets, LeadBackFromTheBlockEditor) {
    draw("0,0", "10,0");
    show(0);
    sheets::enter_active_viewport(t.app);
    t.app.edit("Door", [](EditContext& edit) { edit.put_block("Door", Block{}); });
    block_editor::open(t.app, "Door");
    draw("0,0", "1,0");
    sheets::activate_layout(t.app, {});
    EXPECT_EQ(t.last_line(), "Close the block editor first (BCLOSE).");
    block_editor::close(t.app, {.save = true});
    EXPECT_TRUE(drawing.edited_viewport());
    EXPECT_EQ(&t.app.space(), &drawing.model);
    EXPECT_EQ(drawing.sheet->doc.blocks.find("Door")->entities.size(), 1u);
    steps::undo(t.app);
    EXPECT_TRUE(drawing.sheet->doc.blocks.find("Door")->entities.empty());
}

TEST_F(Sheets, LeaveConstraintsToTheModel) {
    t.type({"C", "0,0", "5", "C", "20,0", "8", "GCCOINCIDENT"});
    t.pick(0);
    t.pick(1);
    show(0);
    t.type({"PARAMETERS", ""});
    EXPECT_EQ((t.app.log.end() - 2)->text, "Use model space for constraints.");
    t.app.cancel();
    // The objects of the layout have the same indices as the constrained ones in the model. The
    // constraints must not move them.
    t.type({"C", "0,0", "5", "C", "20,0", "8", "M"});
    t.app.feed(Picks{0});
    t.type({"0,0", "7,0"});
    EXPECT_EQ(t.shape<Circle>(1)->c.x, 20);

    sheets::enter_active_viewport(t.app);
    t.type({"M"});
    t.app.feed(Picks{0});
    t.type({"0,0", "7,0"});
    EXPECT_EQ(t.shape<Circle>(1)->c.x, 7);
}

/// Texts in the model may be as high as a house. So layouts have a separate text height.
TEST_F(Sheets, HaveOneTextHeightOfTheirOwn) {
    const auto shown_height = [&] {
        style_editors::open_text_styles(t.app);
        return t.app.dialogs.find<TextStyleEditor>()->height;
    };
    const auto choose = [&](double height) {
        TextStyleEditor editor = *t.app.dialogs.find<TextStyleEditor>();
        editor.height = height;
        style_editors::save(t.app, editor);
    };
    const auto written_height = [&] {
        t.type({"MTEXT", "0,0", "500,50", "Note"});
        return t.shape<Text>(t.doc().entities.size() - 1)->h;
    };
    EXPECT_EQ(shown_height(), 2.5);
    choose(250);
    EXPECT_EQ(written_height(), 250);
    show(0);
    EXPECT_EQ(written_height(), 2.5);
    EXPECT_EQ(shown_height(), 2.5);
    choose(5);
    show(1);
    EXPECT_EQ(written_height(), 5);
    sheets::activate_layout(t.app, {});
    EXPECT_EQ(written_height(), 250);
    EXPECT_EQ(shown_height(), 250);
}

}  // namespace
}  // namespace quv
