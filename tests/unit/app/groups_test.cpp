#include <gtest/gtest.h>

#include "app/drawings/steps.h"
#include "app/sheets/sheets.h"
#include "model/groups.h"
#include "typing.h"

namespace quv {
namespace {

/// Two bolts in a group that has the name "Bolts".
struct Bolts : Typing {
    Bolts() {
        type({"C", "0,0", "1", "C", "10,0", "1"});
        app.start("GROUP", {Option{"Name"}, std::string("Bolts"), Picks{0, 1}});
    }
    std::optional<std::string> name_of(EntityIndex index) {
        return group_name(doc(), doc().entity(index)->group);
    }
};

TEST(Groups, KeepTheirNamesWhenTheyAreCutAndPasted) {
    Bolts t;
    ASSERT_EQ(t.name_of(0), "Bolts");
    t.app.start("CUTCLIP", {Picks{0, 1}});
    t.app.start("PASTEORIG");
    EXPECT_EQ(t.name_of(2), "Bolts");
    t.app.start("PASTEORIG");
    EXPECT_EQ(t.name_of(2), "Bolts");
    EXPECT_EQ(t.name_of(4), std::nullopt) << "the second time it is a copy";
    steps::undo(t.app);
    steps::undo(t.app);
    steps::undo(t.app);
    EXPECT_EQ(t.name_of(0), "Bolts");
}

TEST(Groups, LeaveTheirNamesWhereObjectsAreLeft) {
    Bolts t;
    t.app.start("CUTCLIP", {Picks{0}});
    t.app.start("PASTEORIG");
    EXPECT_EQ(t.name_of(1), "Bolts");
    EXPECT_EQ(t.name_of(2), std::nullopt);
    // Pasting the group on a layout must not take its name away from the group in the model.
    sheets::activate_layout(t.app, t.doc().layouts[0].number);
    t.app.start("PASTEORIG");
    sheets::activate_layout(t.app, {});
    EXPECT_EQ(t.name_of(1), "Bolts");
}

}  // namespace
}  // namespace quv
