/*
 * Tests choosing, scrolling, renaming and resizing in tables and long lists. The first test calls
 * the choosing function directly with a list of clicks. The others lay out 5000 rows through a
 * simulated user, who finds widgets by their labels, and then check the variables that the layout
 * wrote to. Time matters for renaming, so those tests hold a clock that moves when they advance
 * it.
 */
#include "ui/toolkit/table.h"

#include <numeric>

#include "platform/clock.h"
#include "simulated_user.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

using namespace platform;
using Items = std::vector<std::size_t>;

TEST(Table, ChoosesAsListsDo) {
    const Items listed{4, 2, 7, 5, 1};
    struct Click {
        std::size_t item;
        Modifiers held;
        Items then;
    };
    // The clicks build on each other, so their order matters. Ctrl adds an item at the end or
    // takes it away, and it wins over Shift for adding a single item. After Ctrl has taken 7 away,
    // Shift with 5 gives {5, 1}: the range begins at 1, the item added last, and not at 7.
    const Click clicks[]{
        {7, {.shift = true}, {7}},  // no range: the last chosen item isn't listed
        {5, {.shift = true}, {7, 5}},
        {2, {}, {2}},
        {4, {.shift = true}, {4, 2}},
        {5, {.shift = true}, {2, 7, 5}},  // the range begins at 2, as the last one did
        {1, {.ctrl = true}, {2, 7, 5, 1}},
        {7, {.ctrl = true}, {2, 5, 1}},
        {5, {.shift = true}, {5, 1}},
        {2, {.ctrl = true, .shift = true}, {5, 1, 2}},
        {7, {}, {7}},
    };
    // 9 isn't in the list, so the first click with Shift finds no beginning for its range.
    Items chosen{9};
    std::size_t range_anchor = 9;
    for (const Click& click : clicks) {
        choose_item(chosen, range_anchor, listed, click.item, click.held);
        EXPECT_EQ(chosen, click.then) << "click " << &click - clicks;
    }
}

// A table of 5000 layers whose layout writes what the user did into the members, where the tests
// read it. Each test gets a new fixture, so no choice or name carries over.
struct Layers : testing::Test {
    static constexpr TableColumn columns[]{{.title = "Name", .width = 150, .sorts = true},
                                           {.title = "Shown", .width = 60},
                                           {.title = "Notes"}};

    void lay_out() {
        const Panel panel("p", whole, {});
        DataTable table(
            "layers", columns, items,
            {.height = 240, .sorting = &sorting, .chosen = &chosen, .range_anchor = &range_anchor});
        // Starts again in each frame, so the tests see the number of rows of the last frame and
        // not a sum.
        laid_out = 0;
        while (const auto item = table.next()) {
            ++laid_out;
            table.name("Layer name", names[*item], renamed);
            {
                const Row row;
                if (button("On")) pressed = *item;
                // Drops the five letters of "Layer", so that the label "Layer2" belongs to the
                // name alone and press() can't hit this text instead. A name of fewer than five
                // letters would make substr throw; "Walls" has just enough.
                text(names[*item].substr(5));
            }
            field("Description", descriptions[*item]);
            if (table.pressed_twice()) current = *item;
            if (const Menu menu = table.row_menu(); menu) {
                if (menu_row("Rename")) renamed = *item;
            }
        }
    }

    std::vector<std::string> names = [] {
        std::vector<std::string> made;
        for (int i = 0; i < 5000; ++i) made.push_back("Layer" + std::to_string(i));
        return made;
    }();
    std::vector<std::string> descriptions{names.size()};
    // Stays in the order 0 to 4999 even after a click on a column title, since the layout doesn't
    // sort. Row numbers and item numbers are therefore equal in these tests.
    Items items = [] {
        Items all(5000);
        std::iota(all.begin(), all.end(), 0);
        return all;
    }();
    Items chosen;
    std::size_t range_anchor = 0;
    TableSorting sorting;
    std::optional<std::size_t> renamed, pressed, current;
    int laid_out = 0;
    // Must stay the last member: its constructor calls lay_out(), which uses the members above.
    SimulatedUser user{[this] { lay_out(); }};
};

TEST_F(Layers, OnlyVisibleRowsAreLaidOutAndAllCanBeReached) {
    EXPECT_GT(laid_out, 5);
    EXPECT_LT(laid_out, 15);
    // Row 4321 isn't laid out yet, so press() couldn't find it. The request needs the frames of
    // look() to take effect.
    scroll_to_widget("Layer4321");
    user.look();
    user.press("Layer4321");
    EXPECT_EQ(chosen, Items{4321});
    EXPECT_TRUE(user.at_rest());
    EXPECT_LT(laid_out, 15);
}

TEST_F(Layers, WidgetsOfARowKeepTheirClicks) {
    user.press("Layer2");
    user.press("Layer4", {.shift = true});
    EXPECT_EQ(chosen, (Items{2, 3, 4}));
    // Every row has such a button, and press() takes the first, which is in row 0. That row must
    // not become chosen.
    user.press("On");
    EXPECT_EQ(pressed, 0);
    EXPECT_EQ(chosen, (Items{2, 3, 4}));
    user.press("Name");
    EXPECT_TRUE(sorting.descending);
}

/// If a column gets so wide that the other columns don't fit any more, the table must scroll.
TEST_F(Layers, AWideColumnLeavesTheOthersTheirWidth) {
    const auto place_of = [](std::string_view label) {
        const auto widgets = visible_widgets();
        return std::ranges::find(widgets, label, &Widget::label)->place;
    };
    // Five pixels left of the second column, where the edge of the first one can be grabbed.
    const float edge = place_of("Shown").left - 5;
    user.holds({edge, place_of("Name").center().y});
    // Widens the first column from 150 to about 1350 of the 1440 pixels, which is too much for the
    // other two to fit beside it.
    user.does(PointerMove{edge + 1200, 20});
    user.lets_go();
    EXPECT_GT(place_of("Shown").left, edge + 1100);
    for (int i = 0; i < 20; ++i) user.does(Wheel{-5, 0});
    EXPECT_GE(place_of("Notes").width(), 32);
}

TEST_F(Layers, ATextThatIsScrolledAwayIsNotLost) {
    user.press("Description");
    user.types("load-bearing");
    for (int i = 0; i < 10; ++i) user.does(Wheel{0, -5});
    const auto widgets = visible_widgets();
    // The row with the focused field is still laid out although it is out of sight. Without that,
    // the field would be gone and the next text would be lost.
    EXPECT_TRUE(std::ranges::find(widgets, "Layer0", &Widget::label)->hidden);
    user.types(" walls");
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(descriptions[0], "load-bearing walls");
}

TEST_F(Layers, ASecondClickOnANameOpensItUnlessAThirdFollows) {
    ManualClock clock;
    const auto rest = [&] {
        // Long enough that a waiting second click takes effect and a later click isn't part of a
        // double click.
        clock.advance(Seconds(0.5));
        user.look();
    };
    user.press("Layer2");
    rest();
    EXPECT_FALSE(renamed);
    user.press("Layer2");
    EXPECT_FALSE(renamed);
    rest();
    EXPECT_EQ(renamed, 2);
    user.toolkit().leave_field(true);
    user.look();
    EXPECT_FALSE(renamed);
    // press() forgets earlier clicks only before its own click. The bare button events after it
    // therefore make a double click, which opens the layer and must stop the renaming.
    user.press("Layer2");
    user.does(PointerButton{Button::Left, true, {}});  // soon enough for a double click
    user.does(PointerButton{Button::Left, false, {}});
    rest();
    EXPECT_EQ(current, 2);
    EXPECT_FALSE(renamed);
}

/// A second click on a name opens it for editing after a moment. If the user does something else
/// meanwhile, the name must not open. Otherwise, the next typed text would become the name.
TEST_F(Layers, ASecondClickOpensNothingOnceSomethingElseIsDone) {
    const std::function<void()> others[]{
        [&] { user.press("On"); },
        [&] {
            user.does(KeyPress{Key::L, {}, false});
        },
        [&] { user.types("L"); },
        [&] {
            user.does(Wheel{0, -1});
        },
        [&] {
            user.does(PointerMove{700, 800});
        },
    };
    ManualClock clock;
    for (const auto& other : others) {
        // The layer is chosen beforehand, so a single press counts as the second click on its
        // name.
        chosen = {2};
        user.press("Layer2");
        other();
        clock.advance(Seconds(0.5));
        user.look();
        EXPECT_FALSE(renamed) << "case " << &other - others;
    }
}

TEST_F(Layers, ANameIsChangedInItsPlace) {
    // Opens the name's field from outside, as the menu row does. The typed text replaces the whole
    // old name.
    renamed = 3;
    user.look();
    user.types("Walls");
    user.toolkit().leave_field();
    user.look();
    EXPECT_EQ(names[3], "Walls");
    EXPECT_FALSE(renamed);
}

TEST(LongList, OnlyRowsInSightAreLaidOut) {
    int laid_out = 0;
    std::string pressed;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        const ScrollArea area("list", {.height = 300, .gap = 3});
        laid_out = 0;
        for (int i = 0; i < 5000; ++i) {
            // The height must match that of the row below, since it stands for the rows that are
            // skipped. With the gap, a row takes 37 pixels, so about 9 of them touch the 300
            // pixels of the area, which lies within the limits checked below.
            if (skip_if_out_of_view(34)) continue;
            ++laid_out;
            const Row row({.height = 34});
            const std::string name = "Layer" + std::to_string(i);
            if (button(name)) pressed = name;
        }
        // Comes after the loop and is laid out in each frame, but lies below 5000 rows until the
        // list is scrolled.
        if (button("New")) pressed = "New";
    });
    EXPECT_GT(laid_out, 5);
    EXPECT_LT(laid_out, 12);
    for (const std::string name : {"Layer4321", "New"}) {
        scroll_to_widget(name);
        user.look();
        EXPECT_LT(laid_out, 12);
        user.press(name);
        EXPECT_EQ(pressed, name);
    }
}

}  // namespace
}  // namespace quv::ui
