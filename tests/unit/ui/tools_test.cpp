#include <gtest/gtest.h>

#include "app/app.h"
#include "app/interface/tools.h"
#include "commands/table.h"
#include "ui/icons/icons.h"
#include "ui/ribbon/panels.h"

namespace quv::ui {
namespace {

TEST(Tools, HaveAPictureAndTellTheTruthAboutTheirAlias) {
    const App app;
    ASSERT_GT(tools::all().size(), 150u);
    for (const Tool& tool : tools::all()) {
        EXPECT_TRUE(icons::find(tool.icon)) << tool.command << " has the icon " << tool.icon;
        const bool is_key = tool.shortcut.starts_with("Ctrl") || tool.shortcut.starts_with("F");
        if (tool.shortcut.empty() || (is_key && tool.shortcut.size() > 1)) continue;
        EXPECT_EQ(commands::resolve_name(tool.shortcut), tool.command) << tool.shortcut;
    }
}

/// A misspelt command would be left out like one that isn't built yet.
TEST(Tools, AreFoundByEveryPanel) {
    const App app;
    std::size_t panels = 0, tools = 0;
    for (const RibbonTab& tab : ribbon_tabs()) {
        panels += tab.panels.size();
        for (const RibbonPanel& panel : tab.panels) {
            tools += panel.all.size();
            EXPECT_TRUE(icons::find(panel.icon)) << panel.title;
        }
    }
    EXPECT_GE(panels, 43u);
    EXPECT_GE(tools, 180u);
}

}  // namespace
}  // namespace quv::ui
