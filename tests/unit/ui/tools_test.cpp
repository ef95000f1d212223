/*
 * Checks that the tables behind the ribbon agree with each other: commands, tools, icons and
 * panels refer to one another by name, and a wrong name shows up only at run time.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "app/input/command_table.h"
#include "app/interface/tools.h"
#include "ui/icons/icons.h"
#include "ui/ribbon/panels.h"

namespace quv::ui {
namespace {

TEST(Tools, DescribeEveryCommandAndHaveAPicture) {
    for (const commands::Row& row : commands::rows())
        EXPECT_TRUE(tools::find(row.name)) << row.name;
    for (const Tool& tool : tools::all()) {
        EXPECT_TRUE(icons::find(tool.icon)) << tool.command << " has the icon " << tool.icon;
        EXPECT_FALSE(tool.tooltip.empty()) << tool.command;
    }
}

TEST(Tools, ShowTheKeyOrTheAliasThatOneUses) {
    // An empty text means that there is neither a key nor an alias to show.
    const std::pair<std::string_view, std::string_view> cases[] = {
        {"LINE", "L"},  {"MTEXT", "MT"},           {"WIPEOUT", ""},
        {"ERASE", "E"}, {"PLOT", "Ctrl+P"},        {"SAVEAS", "Ctrl+Shift+S"},
        {"GRID", "F7"}, {"CLEANSCREEN", "Ctrl+0"}, {"UNDO", "Ctrl+Z"}};
    for (const auto& [command, shown] : cases) {
        EXPECT_EQ(tools::find(command)->shortcut, shown) << command;
    }
    // The alias starts the first variant, so the other variants must not claim it.
    const std::vector<Tool>& circles = tools::variants("CIRCLE");
    EXPECT_EQ(circles.at(0).shortcut, "C");
    EXPECT_EQ(circles.at(1).shortcut, "") << "C would ask for a center";
}

/// Each panel of the ribbon lists the names of its commands. A misspelt name would crash the
/// program when the user opens the tab of this panel.
TEST(Tools, AreFoundByEveryPanel) {
    std::size_t tools = 0;
    for (const RibbonTab& tab : ribbon_tabs()) {
        for (const RibbonPanel& panel : tab.panels) {
            EXPECT_TRUE(icons::find(panel.icon)) << panel.title;
            // A null pointer stands for a name that no tool has.
            EXPECT_EQ(std::ranges::count(panel.all, nullptr), 0) << panel.title;
            tools += panel.all.size();
        }
    }
    // Keeps the test from passing with empty tabs or panels. A tool counts once for each panel
    // that lists it.
    EXPECT_GE(tools, 180u);
}

}  // namespace
}  // namespace quv::ui
