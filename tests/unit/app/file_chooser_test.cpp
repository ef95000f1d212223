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

}  // namespace
}  // namespace quv
