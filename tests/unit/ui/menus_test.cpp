/*
 * Draws small interfaces for a SimulatedUser and checks where menus lie, how keys and letters move
 * through them, and what closes them. The function given to the user describes the interface and
 * runs again for each frame, so rows exist only while their menu is open. Results leave it through
 * captured variables, which the tests read after a press or a look.
 */
#include "ui/toolkit/menus.h"

#include "platform/clock.h"
#include "simulated_user.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

// The result points into the given vector, so the vector must outlive it. It is null if no widget
// has the label.
const Widget* find(const std::vector<Widget>& widgets, std::string_view label) {
    const auto found = std::ranges::find(widgets, label, &Widget::label);
    return found == widgets.end() ? nullptr : &*found;
}

TEST(Menus, LieInsideTheWindowWithThePresentChoiceInSight) {
    std::vector<std::string> layers;
    for (int i = 0; i < 100; ++i) layers.push_back("Layer " + std::to_string(i));
    const ScreenPoint corners[]{{0, 0}, {1300, 0}, {1300, 400}, {0, 870}, {1300, 870}};
    for (const ScreenPoint corner : corners) {
        SimulatedUser user([&] {
            const Panel panel("p", {corner.x, corner.y, corner.x + 140, corner.y + 30}, {});
            choice("Layer", "Layer 50", layers);
        });
        user.press("Layer");
        const std::vector<Widget> seen = visible_widgets();
        ASSERT_TRUE(find(seen, "Layer 50"));
        EXPECT_FALSE(find(seen, "Layer 50")->hidden);
        const auto shown =
            std::ranges::count_if(seen, [](const Widget& row) { return !row.hidden; });
        // A list of 100 rows doesn't fit and has to scroll. A button at mid-height leaves room for
        // fewer rows above or below it than one at the top or bottom.
        EXPECT_GT(shown, corner.y == 400 ? 18 : 35);
        for (const Widget& row : seen) {
            EXPECT_TRUE(row.hidden || (row.place.left >= 0 && row.place.right <= whole.right &&
                                       row.place.top >= 0 && row.place.bottom <= whole.bottom))
                << describe(row);
        }
    }
}

TEST(Menus, AreWalkedThroughByKeys) {
    std::string done;
    const auto row = [&](std::string_view label, const MenuRowLook& look = {}) {
        if (menu_row(label, look)) done = label;
    };
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        const Menu menu("menu", button("Open"));
        if (!menu) return;
        for (const std::string_view layer : {"Walls", "Doors"}) {
            const Row line;
            const std::string sign = "Turn off " + std::string(layer);
            // This button shares a line with the menu row. The keys below must skip it: one step
            // down from "Walls" leads to "Doors", not to another button.
            if (button(sign)) done = sign;
            row(layer, {.checked = layer == "Walls"});
        }
        if (const SubMenu empty("Clipboard"); empty) row("Paste", {.enabled = false});
        row("Undo");
        if (const SubMenu more("More"); more) row("Roof");
    });
    user.press("Open");
    user.look({.down = 1});
    user.look({.enter = true});
    EXPECT_EQ(done, "Doors");
    user.press("Open");
    user.look({.down = -1});  // from the first row to the last one
    user.look({.right = 1});
    // Left closes only the submenu, so the menu itself must still be open.
    user.look({.right = -1});
    EXPECT_TRUE(menu_is_open());
    user.look({.right = 1});
    user.look({.enter = true});
    EXPECT_EQ(done, "Roof");
    EXPECT_FALSE(menu_is_open());

    // The submenu "Clipboard" has no row that can be pressed. So the focus stays on the row that
    // leads to the submenu.
    user.press("Open");
    user.look({.down = 1});
    user.look({.down = 1});
    user.look({.right = 1});
    user.look({.right = -1});
    user.look({.enter = true});
    EXPECT_EQ(done, "Roof");
    EXPECT_TRUE(menu_is_open());
}

TEST(Menus, LettersLeadToTheRowsOfAList) {
    const std::string_view layers[]{"0",         "Doors", "Entrance", "Entrance hall",
                                    "éclairage", "Walls"};
    struct Case {
        std::vector<std::string> typed;  // typed one after the other, with pauses
        std::string_view chosen;
    };
    // The search starts at "0". "eee" steps from "Entrance" to "Entrance hall" and round to
    // "Entrance" again, passing by "éclairage". No layer begins with "wd", so the "d" starts a new
    // search and finds "Doors". In "dx", the "x" finds nothing and the choice stays.
    const Case cases[]{{{"e"}, "Entrance"},
                       {{"e", "E"}, "Entrance hall"},
                       {{"eee"}, "Entrance"},
                       {{"ENT"}, "Entrance"},
                       {{"e", "Entrance"}, "Entrance"},
                       {{"entrance h"}, "Entrance hall"},
                       {{"É"}, "éclairage"},
                       {{"wd"}, "Doors"},
                       {{"dx"}, "Doors"}};
    platform::ManualClock clock;
    for (const auto& [typed, chosen] : cases) {
        std::optional<std::size_t> picked;
        SimulatedUser user([&] {
            const Panel panel("p", whole, {});
            if (const auto now = choice("Layer", "0", layers)) picked = now;
        });
        user.press("Layer");
        for (const std::string& letters : typed) {
            // The pause ends the previous search, so the next letters aren't appended to it.
            clock.advance(platform::Seconds(2));
            user.look({.letters = letters});
        }
        user.look({.enter = true});
        ASSERT_TRUE(picked) << typed.front();
        EXPECT_EQ(layers[*picked], chosen) << typed.front();
        EXPECT_FALSE(menu_is_open());
    }
}

TEST(Menus, CloseByAClickThatDoesWhatItHits) {
    int drawn = 0;
    bool is_wanted = true;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        // Adds 1 for each press, so the check below also notices a click that counts twice.
        drawn += button("Line");
        if (!is_wanted) return;
        if (const Menu menu("menu", button("Open")); menu) menu_row("Row");
    });
    user.press("Open");
    user.press("Line");
    EXPECT_EQ(drawn, 1);
    EXPECT_FALSE(menu_is_open());
    user.press("Open");
    EXPECT_TRUE(menu_is_open());
    // The click that closes the menu hits its own button, and must not open it again at once.
    user.press("Open");
    EXPECT_FALSE(menu_is_open());
    user.press("Open");
    is_wanted = false;  // the button that has opened the menu is gone
    user.look();
    EXPECT_FALSE(menu_is_open());
}

}  // namespace
}  // namespace quv::ui
