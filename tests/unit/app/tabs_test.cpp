/*
 * Drives the opening, switching and closing of drawings and compares the row of open drawings,
 * written as one string, after each step. Closing a changed drawing only raises a question.
 * `closing::answer` then continues what was waiting, be it the closing of one drawing, of several,
 * or of the window.
 */
#include "app/drawings/tabs.h"
#include "app/drawings/closing.h"
#include "app/files/files.h"
#include "files_fixture.h"

namespace quv {
namespace {

struct Tabs : FilesTest {
    Typing t;
    App& app = t.app;

    /// Returns the names of all open drawings, such as "Drawing1 *Drawing2 Drawing3". A "*" marks
    /// the current drawing.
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
    for (int i = 0; i < 3; ++i) tabs::open_new(app);
    // The serial stays with its drawing, while its index drops from 1 to 0 once Drawing1 is
    // closed.
    const std::uint64_t kept = app.drawings[1]->serial;
    tabs::show(app, 2);
    change();
    tabs::close_others(app, kept);
    // Drawing1 is unchanged and is not the one to keep, but it stays open as long as the question
    // about Drawing3 waits. The answer lets the closing go on.
    EXPECT_EQ(open(), "Drawing1 Drawing2 *Drawing3");
    ASSERT_TRUE(app.dialogs.find<SaveChanges>());
    tabs::show(app, 0);  // refused while the dialog is open
    tabs::open_new(app);
    EXPECT_EQ(open(), "Drawing1 Drawing2 *Drawing3");
    closing::answer(app, SaveChangesChoice::DontSave);
    EXPECT_EQ(open(), "*Drawing2");
}

TEST_F(Tabs, ClosingTheLastDrawingLeavesANewOne) {
    change();
    tabs::close(app, 0);
    closing::answer(app, SaveChangesChoice::DontSave);
    // The name is the same as before, so the empty entity store and undo list prove that this is
    // another drawing.
    EXPECT_EQ(open(), "*Drawing1");
    EXPECT_EQ(t.doc().entities.live_count(), 0u);
    EXPECT_EQ(t.doc().layouts.size(), 2u);
    EXPECT_TRUE(app.drawing().steps.undo.empty());
}

TEST_F(Tabs, TheWindowClosesOnceNobodyWantsTheChanges) {
    change();
    tabs::open_new(app);
    change();
    closing::request(app);
    // The drawing that is asked about becomes the current one.
    EXPECT_EQ(open(), "*Drawing1 Drawing2");
    closing::answer(app, SaveChangesChoice::DontSave);
    EXPECT_EQ(open(), "Drawing1 *Drawing2");
    closing::answer(app, SaveChangesChoice::Cancel);
    EXPECT_FALSE(app.ended);
    // DontSave was only provisional: after Cancel, the first drawing is still open and still
    // counts as unsaved.
    EXPECT_TRUE(app.drawings[0]->has_unsaved_changes());

    closing::request(app);  // asks about both drawings again
    closing::answer(app, SaveChangesChoice::DontSave);
    ASSERT_FALSE(app.ended);
    closing::answer(app, SaveChangesChoice::DontSave);
    EXPECT_TRUE(app.ended);
}

TEST_F(Tabs, AStartFileThatIsMissingLeavesAFreshDrawing) {
    files::open(app, root / "nothing.quvcad");
    finish_jobs(app);
    EXPECT_EQ(open(), "*Drawing1");
    EXPECT_EQ(t.doc().layouts.size(), 2u);
}

}  // namespace
}  // namespace quv
