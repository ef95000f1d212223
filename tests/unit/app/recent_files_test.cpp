/*
 * Tests what the program remembers between runs: the list of recent drawings and the interface
 * options, two text files that share a folder below the test root. Each test changes them through
 * the program's own functions and then compares the loaded list or the raw text. Some tests also
 * create Typing objects, each a running program with its own copy of the options. Their choices
 * are written by a job, so finish_jobs must run before a test reads the file.
 */
#include "app/files/recent_files.h"

#include <unistd.h>

#include "app/interface/interface_options.h"
#include "files_fixture.h"

namespace quv {
namespace {

struct RecentFiles : FilesTest {};

TEST_F(RecentFiles, KeepTheNewestTwelveAsWholePaths) {
    EXPECT_TRUE(recent_files::load().empty());
    for (int i = 1; i <= 13; ++i) recent_files::record("/a/" + std::to_string(i));
    // After the loop the list holds 13 down to 2. Recording 5 again moves it to the front instead
    // of adding it. The relative path then pushes out 2, so 3 stands last.
    recent_files::record("/a/5");
    recent_files::record("relative.quvcad");
    recent_files::record("/a/two\nlines");
    const std::vector<std::string> paths = recent_files::load();
    ASSERT_EQ(paths.size(), 12u);
    EXPECT_EQ(paths[0], (fs::current_path() / "relative.quvcad").string());
    EXPECT_EQ(paths[1], "/a/5");
    EXPECT_EQ(paths[2], "/a/13");
    EXPECT_EQ(paths[11], "/a/3");
}

TEST_F(RecentFiles, InterfaceOptionsStandBesideThem) {
    EXPECT_TRUE(app::save_statusbar_settings({{"grid", "@tabs-above"}}));
    EXPECT_EQ(content(root / "quvCAD" / "statusbar.txt"), "@tabs-above\ngrid");
    EXPECT_TRUE(app::save_statusbar_settings({}));
    EXPECT_TRUE(app::load_statusbar_settings().changed_keys.empty());
}

TEST_F(RecentFiles, TwoCopiesOfTheProgramKeepEachOthersOptions) {
    EXPECT_TRUE(app::save_statusbar_settings({{"grid", "qat-old"}}));
    Typing one, other;
    const auto choose = [](Typing& t, const std::function<void(InterfaceState&)>& change) {
        change(*t.app.interface);
        app::save_interface_options(t.app);
        finish_jobs(t.app);
    };
    choose(one, [](InterfaceState& state) { state.turn("snap", false); });
    choose(other,
           [](InterfaceState& state) { state.turn(interface_option::layout_tabs_above, true); });
    choose(one, [](InterfaceState& state) { state.turn("grid", true); });
    // This list still has grid, which the first copy has removed, and lacks snap, which it has
    // added. Only the difference from what this copy knew before counts: ortho comes, qat-old
    // goes, and the rest stays as the first copy left it.
    choose(other, [](InterfaceState& state) {  // here the user removes the button "old"
        state.options = {{"grid", "ortho", "@tabs-above"}};
    });
    EXPECT_EQ(content(root / "quvCAD" / "statusbar.txt"), "@tabs-above\northo\nsnap");
}

TEST_F(RecentFiles, AChoiceKeepsAllOthersInADamagedFile) {
    const fs::path file = root / "quvCAD" / "statusbar.txt";
    fs::create_directory(file.parent_path());
    // The byte FF can't occur in UTF-8, so the second line is unreadable. Only this line is
    // dropped at the next save.
    write(file, "grid\nor\xFFtho\n@tabs-above\n");
    Typing t;
    EXPECT_FALSE(t.app.interface->is_on("grid"));
    t.app.interface->turn("snap", false);
    app::save_interface_options(t.app);
    finish_jobs(t.app);
    EXPECT_EQ(content(file), "@tabs-above\ngrid\nsnap");
}

/// Calls a function with the rights of an ordinary user, because root can read every file.
void without_privileges(const std::function<void()>& act) {
    const uid_t self = ::geteuid();
    constexpr uid_t nobody = 65534;
    // Only the effective user changes, so a process started by root can return afterwards.
    ASSERT_EQ(::seteuid(self == 0 ? nobody : self), 0);
    act();
    ASSERT_EQ(::seteuid(self), 0);
}

TEST_F(RecentFiles, WhatCannotBeReadForOnceIsNotOverwritten) {
    const fs::path folder = root / "quvCAD", options = folder / "statusbar.txt",
                   recent = folder / "recent.txt";
    fs::create_directory(folder);
    write(options, "grid");
    write(recent, "/a/plan.quvcad");
    for (const fs::path& place : {root, folder}) fs::permissions(place, fs::perms::all);
    for (const fs::path& file : {options, recent}) {
        // Writing stays allowed but reading does not. So an unchanged file shows that the program
        // held back, not that the system refused to write.
        fs::permissions(file, fs::perms::owner_write | fs::perms::others_write);
    }
    without_privileges([&] {
        EXPECT_FALSE(app::change_statusbar_settings({}, {{"snap"}}));
        recent_files::record("/a/other.quvcad");
    });
    for (const fs::path& file : {options, recent}) fs::permissions(file, fs::perms::owner_all);
    EXPECT_EQ(content(options), "grid");
    EXPECT_EQ(content(recent), "/a/plan.quvcad");

    EXPECT_TRUE(app::change_statusbar_settings({}, {{"snap"}}));
    EXPECT_EQ(content(options), "grid\nsnap");
}

}  // namespace
}  // namespace quv
