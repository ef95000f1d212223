#include "files_fixture.h"

namespace quv {
namespace {

struct Tabs : FilesTest {
    Typing t;
    App& app = t.app;

    /// "Drawing1 *Drawing2 Drawing3": which are open, and which one shows.
    std::string open() const {
        std::string names;
        for (std::size_t i = 0; i < app.drawings.size(); ++i) {
            names +=
                (i ? " " : "") + std::string(i == app.current ? "*" : "") + app.drawings[i]->name();
        }
        return names;
    }
    void change() { t.type({"L", "0,0", "1,1", ""}); }
};

TEST_F(Tabs, CloseOthersAsksForEachChangedDrawing) {
    for (int i = 0; i < 3; ++i) app.new_drawing_tab();
    const std::uint64_t kept = app.drawings[1]->serial;
    app.switch_to_tab(2);
    change();
    app.close_other_tabs(kept);
    EXPECT_EQ(open(), "Drawing1 Drawing2 *Drawing3");
    ASSERT_TRUE(app.dialogs.find<SaveChanges>());
    app.switch_to_tab(0);  // not while the question waits
    app.new_drawing_tab();
    EXPECT_EQ(open(), "Drawing1 Drawing2 *Drawing3");
    app.answer_save_changes(SaveChangesChoice::DontSave);
    EXPECT_EQ(open(), "*Drawing2");
}

TEST_F(Tabs, ClosingTheLastDrawingLeavesANewOne) {
    change();
    app.close_tab(0);
    app.answer_save_changes(SaveChangesChoice::DontSave);
    EXPECT_EQ(open(), "*Drawing1");
    EXPECT_EQ(t.doc().entities.live_count(), 0u);
    EXPECT_EQ(t.doc().layouts.size(), 2u);
    EXPECT_TRUE(app.drawing().steps.undo.empty());
}

TEST_F(Tabs, TheWindowClosesOnceNobodyWantsTheChanges) {
    change();
    app.new_drawing_tab();
    change();
    app.request_close();
    EXPECT_EQ(open(), "*Drawing1 Drawing2");
    app.answer_save_changes(SaveChangesChoice::DontSave);
    EXPECT_EQ(open(), "Drawing1 *Drawing2");
    app.answer_save_changes(SaveChangesChoice::Cancel);
    EXPECT_FALSE(app.ended);
    EXPECT_TRUE(app.drawings[0]->has_unsaved_changes());

    app.request_close();  // asks about both again
    app.answer_save_changes(SaveChangesChoice::DontSave);
    ASSERT_FALSE(app.ended);
    app.answer_save_changes(SaveChangesChoice::DontSave);
    EXPECT_TRUE(app.ended);
}

TEST_F(Tabs, AStartFileThatIsMissingLeavesAFreshDrawing) {
    app.open_drawing(root / "nothing.quvcad");
    finish_jobs(app);
    EXPECT_EQ(open(), "*Drawing1");
    EXPECT_EQ(t.doc().layouts.size(), 2u);
}

}  // namespace
}  // namespace quv
