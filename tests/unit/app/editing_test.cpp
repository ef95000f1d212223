#include <gtest/gtest.h>

#include "typing.h"

namespace quv {
namespace {

TEST(Editing, ACommandIsOneStep) {
    Typing t;
    t.type({"L", "0,0", "10,0", "10,10", "c"});
    t.type({"L", "0,0", "10,0", "20,0", "u", "20,5", "u", "u", ""});
    EXPECT_EQ(t.doc().entities.live_count(), 3u);
    t.app.undo();
    t.app.undo();
    EXPECT_EQ(t.doc().entities.live_count(), 0u);
    t.app.redo();
    EXPECT_EQ(t.doc().entities.live_count(), 3u);
    EXPECT_EQ(t.last_line(), "Redo LINE");
}

/// A palette changes what a running command has just drawn. Both are one step;
/// as two they would bring back each other's half-done state.
TEST(Editing, AnEditDuringACommandJoinsItsStep) {
    Typing t;
    t.type({"L", "0,0", "10,0"});
    t.app.edit("Properties", [](EditContext& edit) { edit.set_geom(0, Line{{0, 0}, {5, 5}}); });
    t.type({"20,0", ""});
    EXPECT_EQ(t.app.drawing().steps.undo.size(), 1u);
    t.app.undo();
    EXPECT_EQ(t.doc().entities.live_count(), 0u);
    t.app.redo();
    EXPECT_EQ(t.shape<Line>(0)->b, (P{5, 5}));
}

TEST(Editing, ErasedObjectsLeaveTheSelection) {
    Typing t;
    t.type({"L", "0,0", "10,0", "10,10", "", "SELECTALL"});
    t.app.edit("Test", [](EditContext& edit) { edit.erase_entity(0); });
    EXPECT_EQ(t.app.space().selection.indices(), Picks{1});
}

TEST(Editing, NothingChangedIsNoStep) {
    Typing t;
    t.app.edit("Nothing", [](EditContext&) {});
    t.type({"L", "0,0", ""});
    EXPECT_TRUE(t.app.drawing().steps.undo.empty());
    EXPECT_FALSE(t.app.drawing().has_unsaved_changes());
}

}  // namespace
}  // namespace quv
