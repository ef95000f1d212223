#include <gtest/gtest.h>

#include "app/drawings/steps.h"
#include "base/json.h"
#include "model/settings.h"
#include "typing.h"

namespace quv {
namespace {

TEST(Editing, ACommandIsOneStep) {
    Typing t;
    t.type({"L", "0,0", "10,0", "10,10", "c"});
    t.type({"L", "0,0", "10,0", "20,0", "u", "20,5", "u", "u", ""});
    EXPECT_EQ(t.doc().entities.live_count(), 3u);
    steps::undo(t.app);
    steps::undo(t.app);
    EXPECT_EQ(t.doc().entities.live_count(), 0u);
    steps::redo(t.app);
    EXPECT_EQ(t.doc().entities.live_count(), 3u);
    EXPECT_EQ(t.last_line(), "Redo LINE");
}

/// The Properties palette changes a line while the LINE command that has drawn it is still running.
/// This edit must be an undo step of its own, between two steps of the command.
TEST(Editing, AnEditDuringACommandIsAStepBetweenItsOwn) {
    Typing t;
    t.type({"L", "0,0", "10,0"});
    t.app.edit("Properties", [](EditContext& edit) { edit.set_geom(0, Line{{0, 0}, {5, 5}}); });
    t.type({"20,0"});
    t.app.edit("Nothing", [](EditContext& edit) { edit.layers_mut()[0].name = "0"; });
    t.app.edit("Color",
               [](EditContext& edit) { edit.remember_current_props({.color = Color::aci(1)}); });
    t.type({"20,20", ""});
    const auto lines = [&] {
        std::string all;
        t.doc().entities.for_each(
            [&](EntityIndex, const Entity& entity) { all += record_text(entity.geom); });
        return all;
    };
    const std::string first = record_text(Line{{0, 0}, {10, 0}}),
                      changed = record_text(Line{{0, 0}, {5, 5}}),
                      others = record_text(Line{{10, 0}, {20, 0}}) +
                               record_text(Line{{20, 0}, {20, 20}});
    const std::string states[] = {"", first, changed, changed + others};
    EXPECT_EQ(lines(), states[3]);
    std::size_t done = 3;
    for (const char way : std::string_view("URUURRUUURRR")) {
        way == 'U' ? steps::undo(t.app) : steps::redo(t.app);
        done += way == 'U' ? -1 : 1;
        EXPECT_EQ(lines(), states[done]) << done;
    }
}

TEST(Editing, ErasedObjectsLeaveTheSelection) {
    Typing t;
    t.type({"L", "0,0", "10,0", "10,10", "", "SELECTALL"});
    t.app.edit("Test", [](EditContext& edit) { edit.erase_entity(0); });
    EXPECT_EQ(t.app.space().selection.indices(), Picks{1});
}

TEST(Editing, NothingChangedIsNoStep) {
    Typing t;
    t.doc().push_entity({.geom = Line{{0, 0}, {10, 0}}});
    const std::function<void(EditContext&)> edits[] = {
        [](EditContext&) {},
        [](EditContext& edit) {
            setting::set(edit, "grid", 5.0);
            setting::set(edit, "grid", 10.0);
        },
        [](EditContext& edit) { edit.layers_mut()[0].name = "0"; },
        [](EditContext& edit) { edit.set_blocks(edit.document().blocks); },
        [](EditContext& edit) {
            edit.set_geom(0, Line{{0, 0}, {10, 0}});
        },
        [](EditContext& edit) {
            edit.erase_entity(edit.add_new_entity(Circle{{}, 5}));
        },
        [](EditContext& edit) {
            edit.change_looks({0}, [](Entity& entity) {
                entity.props.set_text("hyperlink", "plan");
                entity.props.erase("hyperlink");
            });
        },
    };
    for (const auto& edit : edits) t.app.edit("Nothing", edit);
    t.type({"L", "0,0", ""});
    EXPECT_TRUE(t.app.drawing().steps.undo.empty());
    EXPECT_FALSE(t.app.drawing().has_unsaved_changes());
}

/// A saved drawing with one line. Another line was undone before the save, and can be redone.
struct SavedAfterUndo : Typing {
    SavedAfterUndo() {
        type({"L", "0,0", "10,0", "", "L", "0,5", "10,5", ""});
        steps::undo(app);
        app.drawing().saved_changes = app.drawing().changes;
    }
};

/// The user types another value in the palette, and then the old value again. This must leave
/// neither an undo step nor unsaved changes.
TEST(Editing, ARunThatComesOutAsItBeganLeavesNoTrace) {
    SavedAfterUndo t;
    Drawing& drawing = t.app.drawing();
    const EditRun run;
    const auto draw_to = [&](double x) {
        t.app.edit(
            "Drag",
            [x](EditContext& edit) {
                edit.set_geom(0, Line{{}, {x, 0}});
            },
            run);
    };
    draw_to(20);
    const std::uint64_t halfway = drawing.changes;
    EXPECT_TRUE(drawing.has_unsaved_changes());
    draw_to(10);
    EXPECT_FALSE(drawing.has_unsaved_changes());
    EXPECT_EQ(drawing.steps.redo.size(), 1u);

    // A save may have begun while the other value was set. It must not count as a save of later
    // changes. So the later changes get another number.
    draw_to(30);
    EXPECT_NE(drawing.changes, halfway);
    steps::undo(t.app);
    EXPECT_EQ(drawing.steps.redo.size(), 1u);
    EXPECT_EQ(t.shape<Line>(0)->b, (P{10, 0}));
}

/// The user drags a value, undoes this and an earlier step, and goes on dragging. REDO must then
/// restore the earlier step correctly.
TEST(Editing, WhatIsRedoneFitsToTheDrawingAsItIs) {
    Typing t;
    const auto set_grid = [&](double x, std::optional<EditRun> run = {}) {
        t.app.edit(
            "Grid", [x](EditContext& edit) { setting::set(edit, "grid", x); }, run);
    };
    const auto grid = [&] { return setting::number(t.doc().settings, "grid"); };
    set_grid(1);
    set_grid(2);
    steps::undo(t.app);
    const EditRun run;
    set_grid(3, run);
    steps::undo(t.app);
    steps::undo(t.app);
    set_grid(4, run);
    set_grid(10, run);  // 10 is the value before all edits
    steps::redo(t.app);
    EXPECT_EQ(grid(), 1);
}

TEST(Editing, ARunThatIsTakenBackLeavesNoTrace) {
    SavedAfterUndo t;
    Drawing& drawing = t.app.drawing();
    const EditRun run;
    const auto erase = [](EditContext& edit) { edit.erase_entity(0); };
    t.app.edit("Drag", erase, run);
    EXPECT_TRUE(t.app.take_back(run));
    EXPECT_FALSE(drawing.has_unsaved_changes());
    EXPECT_EQ(drawing.steps.redo.size(), 1u);
}

TEST(Editing, ARunOfEditsIsOneStep) {
    Typing t;
    const auto drag = [&](double x, EditRun run) {
        t.app.edit(
            "Drag", [x](EditContext& edit) { setting::set(edit, "grid", x); }, run);
    };
    const auto grid = [&] { return setting::number(t.doc().settings, "grid"); };
    const EditRun first, second;
    drag(1, first);
    drag(2, first);
    drag(3, second);
    drag(4, second);
    EXPECT_EQ(t.app.drawing().steps.undo.size(), 2u);
    steps::undo(t.app);
    EXPECT_EQ(grid(), 2);
    drag(5, first);  // a step of its own, since it also drops the steps for REDO
    EXPECT_TRUE(t.app.drawing().steps.redo.empty());
    steps::undo(t.app);
    EXPECT_EQ(grid(), 2);
    steps::undo(t.app);
    EXPECT_EQ(grid(), 10);
}

TEST(Editing, UndoLeavesAloneWhatIsRemembered) {
    Typing t;
    t.app.edit("Color",
               [](EditContext& edit) { edit.remember_current_props({.color = Color::aci(1)}); });
    EXPECT_TRUE(t.app.drawing().has_unsaved_changes());
    EXPECT_TRUE(t.app.drawing().steps.undo.empty());
    t.type({"GRID", "5", "F", "R", "3", ""});
    steps::undo(t.app);
    EXPECT_EQ(setting::number(t.doc().settings, "grid"), 10);
    EXPECT_EQ(setting::number(t.doc().settings, "filletRad"), 3);
}

/// The block editor keeps only its last 200 undo steps. If a setting was changed before them, UNDO
/// in the drawing must still restore the setting together with the block.
TEST(Editing, WhatIsSetInABlockIsUndoneWithIt) {
    Typing t;
    t.type({"C", "0,0", "5", "B", "Lamp", "0,0", "ALL", "BE", "Lamp", "GRID", "5"});
    for (std::size_t i = 0; i < UndoStack::limit; ++i) t.type({"C", "0,0", "2"});
    t.type({"BCLOSE", "Save"});
    EXPECT_EQ(setting::number(t.doc().settings, "grid"), 5);
    steps::undo(t.app);
    EXPECT_EQ(setting::number(t.doc().settings, "grid"), 10);
}

/// Two circles with a constraint: the centre of the second one follows that of the first one.
struct Flange : Typing {
    Flange() {
        type({"C", "0,0", "5", "C", "20,0", "8", "GCCOINCIDENT"});
        pick(0);
        pick(1);
    }
    void move_first(double x, std::optional<EditRun> run = {}) {
        app.edit(
            "Move",
            [x](EditContext& edit) {
                edit.set_geom(0, Circle{{x, 0}, 5});
            },
            run);
    }
    double second() { return shape<Circle>(1)->c.x; }
};

TEST(Editing, WhatFollowsAnEditIsUndoneWithIt) {
    Flange t;
    EXPECT_EQ(t.second(), 0);
    t.move_first(7);
    EXPECT_EQ(t.second(), 7);
    steps::undo(t.app);
    EXPECT_EQ(t.shape<Circle>(0)->c.x, 0);
    EXPECT_EQ(t.second(), 0);
    steps::redo(t.app);
    EXPECT_EQ(t.second(), 7);
    steps::undo(t.app);
    steps::undo(t.app);  // undoes the constraint
    t.move_first(7);
    EXPECT_EQ(t.second(), 20);
}

/// In a drawing that was just opened, the first edit erases an object on which a constraint
/// depends. After UNDO, the constraint must work again.
TEST(Editing, ObjectsAreFollowedAgainOnceTheyAreBack) {
    Flange t;
    t.app.drawings[0] = std::make_unique<Drawing>(t.doc());
    t.app.edit("Erase", [](EditContext& edit) { edit.erase_entity(0); });
    steps::undo(t.app);
    t.move_first(7);
    EXPECT_EQ(t.second(), 7);
}

/// If a circle is cut open, it has no centre that another circle could follow. The other
/// constraints of the drawing must still work.
TEST(Editing, WhatIsCutHoldsBackNobody) {
    Flange t;
    t.type({"C", "50,0", "5", "C", "70,0", "8", "L", "0,-20", "0,20", "", "GCCOINCIDENT"});
    t.pick(2);
    t.pick(3);
    t.app.start("BREAK", {PickedObject{0, {5, 0}}, P{0, 5}});
    ASSERT_TRUE(t.shape<Arc>(0));
    t.app.start("MOVE", {Picks{0, 2}, P{0, 0}, P{9, 0}});
    EXPECT_EQ(t.second(), 0);
    EXPECT_EQ(t.shape<Circle>(3)->c, (P{59, 0}));
    steps::undo(t.app);
    steps::undo(t.app);
    t.move_first(7);
    EXPECT_EQ(t.second(), 7);
}

TEST(Editing, ARunOfEditsSaysOnceWhyNothingFollows) {
    Flange t;
    t.app.edit("Lock", [](EditContext& edit) { edit.layers_mut()[0].locked = true; });
    const std::size_t before = t.app.log.size();
    const EditRun run;
    for (double x = 1; x < 10; ++x) t.move_first(x, run);
    ASSERT_EQ(t.app.log.size(), before + 1);
    EXPECT_EQ(t.last_line(), "Constrained object 2 is locked.");
    EXPECT_EQ(t.shape<Circle>(0)->c.x, 9);
    EXPECT_EQ(t.second(), 0);

    // An object could not follow a constraint because it was locked. Once it is unlocked, the next
    // edit makes it follow, even if that edit only changes a colour.
    t.app.edit("Unlock", [](EditContext& edit) { edit.layers_mut()[0].locked = false; });
    t.app.edit("Color", [](EditContext& edit) {
        edit.change_looks({0}, [](Entity& entity) { entity.color = Color::aci(1); });
    });
    EXPECT_EQ(t.second(), 9);
    EXPECT_EQ(t.app.space().scene.bounds(1).center().x, 9);
}

/// MIRROR reverses a line that is constrained to be parallel to another one. The line keeps its new
/// direction, since turning it back about its first point would move it far away.
TEST(Editing, AParallelLineMayBeTurnedAround) {
    Typing t;
    t.type({"L", "0,0", "10,0", "", "L", "5,5", "8,5", "", "GCPARALLEL"});
    t.pick(0);
    t.pick(1);
    t.app.start("MIRROR", {Picks{1}, P{20, 0}, P{20, 1}, Option{"Yes"}});
    EXPECT_EQ(t.shape<Line>(1)->a, (P{35, 5}));
    EXPECT_EQ(t.shape<Line>(1)->b, (P{32, 5}));
    // When the other line turns, the mirrored line turns with it and stays reversed.
    t.app.start("ROTATE", {Picks{0}, P{0, 0}, 90.0});
    EXPECT_NEAR(t.shape<Line>(1)->b.y, 2, 1e-9);
    steps::undo(t.app);
    steps::undo(t.app);
    t.app.start("ROTATE", {Picks{0}, P{0, 0}, 90.0});
    EXPECT_NEAR(t.shape<Line>(1)->b.y, 8, 1e-9);
}

/// CHAMFER exchanges the ends of a line that runs away from the corner. If another line is
/// constrained to be parallel to this one, it must not be reversed.
TEST(Editing, ACornerDoesNotTurnWhatFollowsALine) {
    Typing t;
    t.type({"L", "0,0", "10,0", "", "L", "0,0", "0,10", "", "L", "3,5", "8,5", "", "GCPARALLEL"});
    t.pick(0);
    t.pick(2);
    t.app.start("CHAMFER",
                {Option{"Distance"}, 1.0, 1.0, PickedObject{0, {5, 0}}, PickedObject{1, {0, 5}}});
    EXPECT_EQ(t.shape<Line>(0)->b, (P{1, 0}));
    EXPECT_EQ(t.shape<Line>(2)->b, (P{8, 5}));
}

TEST(Editing, WhatEndsHoldStaysWhenALineIsBroken) {
    Typing t;
    t.type({"L", "0,0", "10,0", "", "C", "10,0", "2", "C", "0,5", "2", "L", "-10,5", "0,5", ""});
    const auto join = [&](PickedObject source, PickedObject target) {
        t.app.start("GCCOINCIDENT", {source, target});
    };
    join({0, {10, 0}}, {1, {12, 0}});
    join({2, {2, 5}}, {3, {0, 5}});
    t.app.start("BREAKATPOINT", {PickedObject{0, {4, 0}}, P{4, 0}});
    t.app.start("BREAKATPOINT", {PickedObject{3, {-4, 5}}, P{-4, 5}});
    EXPECT_EQ(t.shape<Circle>(1)->c, (P{10, 0}));
    EXPECT_EQ(t.shape<Line>(3)->b, (P{-4, 5}));
    t.app.start("MOVE", {Picks{2, 4}, P{0, 0}, P{0, 3}});
    EXPECT_EQ(t.shape<Circle>(1)->c, (P{10, 3}));
    EXPECT_EQ(t.shape<Line>(5)->b, (P{0, 8}));
}

}  // namespace
}  // namespace quv
