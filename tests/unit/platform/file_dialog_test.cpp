/*
 * Checks which ending a typed file name gets before a save.
 */
#include "platform/file_dialog.h"

#include <gtest/gtest.h>

namespace quv::platform {
namespace {

TEST(FileDialog, ASaveNameEndsInWhatTheCommandWritesOrRefuses) {
    const FileQuestion save{.filters = {{"quvCAD drawing", {"quvcad"}}}, .refused = {"dxf"}};
    // An unknown ending such as ".2" is part of the name. Known and refused endings stay as typed,
    // in any case. Dots in folder names don't count.
    const std::pair<const char*, const char*> cases[]{
        {"Plan", "Plan.quvcad"},
        {"Plan v1.2", "Plan v1.2.quvcad"},
        {"Plan.QUVCAD", "Plan.QUVCAD"},
        {"Plan.Dxf", "Plan.Dxf"},
        {"/houses.2027/Plan", "/houses.2027/Plan.quvcad"},
    };
    for (const auto& [typed, name] : cases) EXPECT_EQ(complete_name(typed, save), name);
    EXPECT_EQ(complete_name("list", {.filters = {{"All files", {"*"}}}}), "list");
}

}  // namespace
}  // namespace quv::platform
