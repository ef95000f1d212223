/*
 * Plays the part of the program around a file dialog: each request to read the disk that the
 * dialog hands out is run at once, and the result goes back in through take(). The tests put files
 * into a temporary folder, open a FileChooser on it, enter names or click entries, and check the
 * returned path together with what the dialog keeps: folder, name, replaced and why_not. An empty
 * result means that no file has been chosen yet. The last test goes through files::ask instead,
 * with a script in the place of zenity.
 */
#include "files_fixture.h"

namespace quv {
namespace {

/// Carries out the request of the dialog to read the disk, and gives the dialog the result. Returns
/// the file that the dialog then chooses, if any.
std::optional<fs::path> follow(FileChooser& chooser, const std::optional<FileChooser::Look>& look) {
    // Without a request there is nothing to give back, so take() is not called and the result is
    // empty, just as when the dialog only changes its folder.
    return look ? chooser.take((*look)()) : std::nullopt;
}
std::optional<fs::path> answer(FileChooser& chooser, std::string name) {
    // answer() takes no argument, so the name has to be in the dialog before the call.
    chooser.name = std::move(name);
    return follow(chooser, chooser.answer());
}
FileChooser opened(platform::FileQuestion question) {
    FileChooser chooser(std::move(question), {});
    // The result of the first look has to be in the dialog before a test reads folder or entries.
    follow(chooser, chooser.begin());
    return chooser;
}

TEST_F(FilesTest, OurOwnDialogAsksBeforeAFileIsReplaced) {
    fs::create_directory(root / "houses");
    write(root / "houses" / "plan.quvcad", "{}");
    write(root / "houses" / "notes.txt", "");
    FileChooser chooser =
        opened({.save = true, .filters = {{"quvCAD drawing", {"quvcad"}}}, .folder = root});
    EXPECT_FALSE(answer(chooser, "houses"));  // opens the folder
    EXPECT_EQ(chooser.folder, fs::canonical(root / "houses"));
    // The one entry is plan.quvcad. The filter leaves out notes.txt, and the folder above is not
    // listed as an entry.
    ASSERT_EQ(chooser.entries.size(), 1u);

    // The filter adds its ending, so "plan" means the existing plan.quvcad. The dialog returns no
    // path and sets replaced instead.
    EXPECT_FALSE(answer(chooser, "plan"));
    EXPECT_TRUE(chooser.replaced);
    // Entering the same name again confirms that the existing file is to be replaced.
    EXPECT_EQ(answer(chooser, "plan.quvcad"), chooser.folder / "plan.quvcad");
    // No file new.quvcad exists, so the first answer is enough.
    EXPECT_EQ(answer(chooser, "new"), chooser.folder / "new.quvcad");
}

TEST_F(FilesTest, ANameChangesItsEndingWithTheKindOfFile) {
    // Both files must exist, so that each of the two names needs a confirmation of its own.
    for (const char* name : {"block.quvcad", "block.dxf"}) write(root / name, "");
    FileChooser chooser = opened({.save = true,
                                  .filters = {{"quvCAD drawing", {"quvcad"}}, {"DXF", {"dxf"}}},
                                  .folder = root,
                                  .name = "block.quvcad"});
    EXPECT_FALSE(answer(chooser, "block.quvcad"));
    EXPECT_TRUE(chooser.replaced);
    chooser.choose_filter(1);
    EXPECT_EQ(chooser.name, "block.dxf");
    EXPECT_FALSE(answer(chooser, chooser.name)) << "another file, which nobody has agreed to lose";
    EXPECT_EQ(answer(chooser, chooser.name), chooser.folder / "block.dxf");
    // The ending .old belongs to neither filter, so a change of filter leaves it alone.
    chooser.name = "block.old";
    chooser.choose_filter(0);
    EXPECT_EQ(chooser.name, "block.old");
}

TEST_F(FilesTest, OurOwnDialogOpensAFileByItsNameWithoutTheEnding) {
    // The names cover the ways to find an ending. "plan" fits two files, and the filter's first
    // ending, quvcad, wins over dxf. The ".5" of "House 1.5" does not count as an ending, "OLD"
    // finds an ending in capitals, and "notes" is found by its full name although the filter does
    // not list that kind.
    for (const char* name : {"plan.dxf", "plan.quvcad", "House 1.5.quvcad", "OLD.DXF", "notes"})
        write(root / name, "");
    FileChooser chooser = opened(
        {.filters = {{"Drawings", {"quvcad", "dxf"}}, {"All files", {"*"}}}, .folder = root});
    const std::pair<const char*, const char*> cases[]{{"plan", "plan.quvcad"},
                                                      {"plan.dxf", "plan.dxf"},
                                                      {"House 1.5", "House 1.5.quvcad"},
                                                      {"OLD", "OLD.DXF"},
                                                      {"notes", "notes"}};
    for (const auto& [typed, name] : cases)
        EXPECT_EQ(answer(chooser, typed), chooser.folder / name) << typed;
    // This dialog opens files, so a name without a file is refused, and the message quotes it as
    // it was typed.
    EXPECT_FALSE(answer(chooser, "plans"));
    EXPECT_EQ(chooser.why_not, "There is no file \"plans\" here.");
}

TEST_F(FilesTest, OurOwnDialogBeginsInTheNearestFolderThatIsLeft) {
    // The dialog reports canonical paths. The temporary folder may lie behind a symbolic link, and
    // then a comparison with plain root would fail.
    const fs::path whole = fs::canonical(root), home = whole / "home";
    fs::create_directories(whole / "houses");
    fs::create_directory(home);
    ::setenv("HOME", home.c_str(), 1);
    // Two missing levels, 2026/Miller, lead back up to houses. If only the top of the disk is
    // left, the dialog takes the home folder instead, and an empty wish means the working folder.
    const std::pair<fs::path, fs::path> cases[]{
        {whole / "houses", whole / "houses"},
        {whole / "houses" / "2026" / "Miller", whole / "houses"},
        {"/no such folder", home},
        {"", fs::current_path()},
    };
    for (const auto& [wanted, folder] : cases) {
        EXPECT_EQ(opened({.folder = wanted}).folder, folder) << wanted;
    }
}

TEST_F(FilesTest, OurOwnDialogGivesWholePathsInFoldersThatAreThere) {
    const fs::path whole = fs::canonical(root);
    fs::create_directory(whole / "houses");
    FileChooser chooser = opened({.save = true, .folder = root / "houses"});
    // The ".." is resolved against the folder houses, and the result no longer contains it. The
    // file itself need not exist when saving.
    EXPECT_EQ(answer(chooser, "../site"), whole / "site");
    EXPECT_FALSE(answer(chooser, "nofolder/site"));
    EXPECT_EQ(chooser.why_not,
              (whole / "houses" / "nofolder").string() + ": No such file or directory");
    // The folder disappears while the dialog shows it, so the next answer has to look at the disk
    // again.
    fs::remove(whole / "houses");
    EXPECT_FALSE(answer(chooser, "site"));
    EXPECT_EQ(chooser.why_not, (whole / "houses").string() + ": No such file or directory");
    // A path without its folder would have ended up in the working folder of the test.
    EXPECT_FALSE(fs::exists("site"));
}

TEST_F(FilesTest, AClickOpensAFolderWhateverItsName) {
    // A space at the end, a space alone, and bytes that are not valid UTF-8: the name of a clicked
    // entry has to reach the disk byte for byte.
    for (const char* name : {"late ", " ", "\xE9t\xE9"}) {
        fs::create_directory(root / name);
        FileChooser chooser = opened({.folder = root});
        EXPECT_FALSE(follow(chooser, chooser.click({name, true})));
        EXPECT_EQ(chooser.folder, fs::canonical(root / name));
    }
}

TEST_F(FilesTest, AFileKeepsItsNameOnTheWayThroughFolders) {
    const FileChooser::Entry houses{"houses", true};
    fs::create_directory(root / houses.name);
    write(root / "flat", "");
    FileChooser chooser = opened({.save = true, .folder = root, .name = "Drawing1"});
    EXPECT_FALSE(answer(chooser, "flat"));
    EXPECT_TRUE(chooser.replaced);
    // Neither this step nor the click may put the folder's name in place of "flat", which is still
    // the name to save under.
    chooser.choose(houses);  // as if an arrow key had moved to the folder
    EXPECT_FALSE(follow(chooser, chooser.click(houses)));
    EXPECT_FALSE(chooser.replaced) << "it was another file";
    EXPECT_EQ(chooser.name, "flat");
    // The folder houses has no file "flat", so nothing has to be confirmed.
    EXPECT_EQ(answer(chooser, chooser.name), fs::canonical(root) / houses.name / "flat");
}

TEST_F(FilesTest, ADoubleClickNeverReplacesAFile) {
    write(root / "plan.quvcad", "{}");
    FileChooser chooser = opened({.save = true,
                                  .filters = {{"quvCAD drawing", {"quvcad"}}},
                                  .folder = root,
                                  .name = "plan.quvcad"});
    const FileChooser::Entry plan = chooser.entries.front();
    // The first click only selects. The second counts as a double click and asks, so replaced is
    // set from click 1 on. Further clicks do not count as the confirmation.
    for (int click = 0; click < 4; ++click) {
        EXPECT_FALSE(follow(chooser, chooser.click(plan)));
        EXPECT_EQ(chooser.replaced.has_value(), click > 0) << click;
    }
    // The question is already open after the clicks, so entering the name once confirms it.
    EXPECT_EQ(answer(chooser, "plan.quvcad"), chooser.folder / "plan.quvcad");

    // The same dialog now opens files, so a double click has nothing to replace and returns the
    // path.
    chooser.question.save = false;
    EXPECT_EQ(follow(chooser, chooser.click(plan)),
              // The second click within a short time is a double click.
              chooser.folder / "plan.quvcad");
}

TEST_F(FilesTest, OurOwnDialogHelpsWhereTheDesktopHasNone) {
    struct Case {
        const char* script;
        bool ours;  // whether the program's own dialog opens
        const char* answer;
    };
    // zenity takes its exit codes for Cancel and Escape from these variables. That lets the
    // program tell a user who cancels from an error, which ends with 1.
    const std::string cancel = "exit $ZENITY_CANCEL", escape = "exit $ZENITY_ESC";
    const Case cases[]{
        {"exit 1", true, ""},  // the error "cannot open display"
        {cancel.c_str(), false, ""},
        {escape.c_str(), false, ""},
        {"echo /chosen/plan", false, "/chosen/plan"},
    };
    // The test's folder comes first, so the script is found before an installed zenity.
    const Variable path("PATH", root.string() + ":" + std::getenv("PATH"));
    const platform::AutomaticAnswers nobody(nullptr);
    for (const Case& c : cases) {
        write(root / "zenity", std::string("#!/bin/sh\n") + c.script + "\n");
        // A file written through a stream is not executable, and the script could not be started
        // without this.
        fs::permissions(root / "zenity", fs::perms::owner_all);
        Typing t;
        fs::path answer;
        files::ask(t.app, {.title = "Open"}, [&](App&, const fs::path& file) { answer = file; });
        // The answer arrives through a job, so the callback has run only after this call. After a
        // cancel, the path stays empty.
        finish_jobs(t.app);
        EXPECT_EQ(t.app.dialogs.find<FileChooser>() != nullptr, c.ours) << c.script;
        EXPECT_EQ(answer, c.answer) << c.script;
    }
}

}  // namespace
}  // namespace quv
