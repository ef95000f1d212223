#include "files_fixture.h"

namespace quv {
namespace {

TEST_F(FilesTest, OurOwnDialogAsksBeforeAFileIsReplaced) {
    fs::create_directory(root / "houses");
    write(root / "houses" / "plan.quvcad", "{}");
    write(root / "houses" / "notes.txt", "");
    FileChooser chooser({.save = true,
                         .filters = {{"quvCAD drawing", {"quvcad"}}},
                         .folder = root,
                         .name = "houses"},
                        {});
    EXPECT_FALSE(chooser.answer());  // a folder opens
    EXPECT_EQ(chooser.folder, fs::canonical(root / "houses"));
    ASSERT_EQ(chooser.entries.size(), 1u);

    chooser.name = "plan";
    EXPECT_FALSE(chooser.answer());
    EXPECT_TRUE(chooser.replaced);
    chooser.name = "plan.quvcad";  // still the same file
    EXPECT_EQ(chooser.answer(), chooser.folder / "plan.quvcad");
    chooser.name = "new";
    EXPECT_EQ(chooser.answer(), chooser.folder / "new.quvcad");
}

TEST_F(FilesTest, AClickOpensAFolderWhateverItsName) {
    for (const char* name : {"late ", " ", "\xE9t\xE9"}) {
        fs::create_directory(root / name);
        FileChooser chooser({.folder = root}, {});
        EXPECT_FALSE(chooser.click({name, true}));
        EXPECT_EQ(chooser.folder, fs::canonical(root / name));
    }
}

TEST_F(FilesTest, ADoubleClickNeverReplacesAFile) {
    write(root / "plan.quvcad", "{}");
    FileChooser chooser({.save = true,
                         .filters = {{"quvCAD drawing", {"quvcad"}}},
                         .folder = root,
                         .name = "plan.quvcad"},
                        {});
    const FileChooser::Entry plan = chooser.entries.front();
    for (int click = 0; click < 4; ++click) {
        EXPECT_FALSE(chooser.click(plan));
        EXPECT_EQ(chooser.replaced.has_value(), click > 0) << click;
    }
    EXPECT_EQ(chooser.answer(), chooser.folder / "plan.quvcad");

    chooser.question.save = false;
    EXPECT_EQ(chooser.click(plan), chooser.folder / "plan.quvcad");  // the last one was just now
}

TEST_F(FilesTest, OurOwnDialogHelpsWhereTheDesktopHasNone) {
    struct Case {
        const char* script;
        bool ours;  // opens
        const char* answer;
    };
    const std::string cancel = "exit $ZENITY_CANCEL", escape = "exit $ZENITY_ESC";
    const Case cases[]{
        {"exit 1", true, ""},  // "cannot open display"
        {cancel.c_str(), false, ""},
        {escape.c_str(), false, ""},
        {"echo /chosen/plan", false, "/chosen/plan"},
    };
    const Variable path("PATH", root.string() + ":" + std::getenv("PATH"));
    const platform::AutomaticAnswers nobody(nullptr);
    for (const Case& c : cases) {
        write(root / "zenity", std::string("#!/bin/sh\n") + c.script + "\n");
        fs::permissions(root / "zenity", fs::perms::owner_all);
        Typing t;
        fs::path answer;
        files::ask(t.app, {.title = "Open"}, [&](App&, const fs::path& file) { answer = file; });
        finish_jobs(t.app);
        EXPECT_EQ(t.app.dialogs.find<FileChooser>() != nullptr, c.ours) << c.script;
        EXPECT_EQ(answer, c.answer) << c.script;
    }
}

}  // namespace
}  // namespace quv
