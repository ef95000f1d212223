#include "app/files/recent_files.h"

#include "app/interface/interface_options.h"
#include "files_fixture.h"

namespace quv {
namespace {

struct RecentFiles : FilesTest {};

TEST_F(RecentFiles, KeepTheNewestTwelveAsWholePaths) {
    EXPECT_TRUE(recent_files::load().empty());
    for (int i = 1; i <= 13; ++i) recent_files::record("/a/" + std::to_string(i));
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
    app::save_statusbar_settings({{"grid", "@tabs-above"}});
    EXPECT_EQ(content(root / "quvCAD" / "statusbar.txt"), "@tabs-above\ngrid");
    app::save_statusbar_settings({});
    EXPECT_TRUE(app::load_statusbar_settings().named.empty());
}

TEST_F(RecentFiles, TwoCopiesOfTheProgramKeepEachOthersOptions) {
    app::save_statusbar_settings({{"grid", "qat-old"}});
    InterfaceState one{.options = app::load_statusbar_settings()}, other = one;
    one.turn("snap", false);
    other.turn(interface_option::layout_tabs_above, true);
    one.turn("grid", true);
    other.take({{"grid", "ortho", "@tabs-above"}});  // a dialog without the old button
    EXPECT_EQ(content(root / "quvCAD" / "statusbar.txt"), "@tabs-above\northo\nsnap");
}

}  // namespace
}  // namespace quv
