/*
 * Tests single widgets, windows, tabs and texts through a simulated user. Each test keeps its
 * state in local variables that its layout captures by reference, so changing a variable and
 * calling look() shows the widgets anew. Results come from these variables, from the list of
 * visible widgets, or from the places that the layout noted. The last tests measure text, which
 * has to happen inside a layout.
 */
#include "ui/toolkit/widgets.h"

#include <gtest/gtest.h>
#include <imgui.h>

#include <algorithm>
#include <span>

#include "base/text.h"
#include "simulated_user.h"
#include "ui/toolkit/characters.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/tabs.h"
#include "ui/toolkit/text_lines.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

using namespace platform;

TEST(Widgets, AnyTextIsALabelAndEqualLabelsStayApart) {
    std::vector<std::string> pressed;
    // ImGui by itself hides what follows "##" and identifies a widget by what follows "###" alone,
    // so "x###y" and "z###y" would be the same button. The equal and the empty labels must work as
    // separate buttons too.
    const std::vector<std::string> labels{"100%s", "A##1", "B##1", "x###y",
                                          "z###y", "same", "same", ""};
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        for (std::size_t i = 0; i < labels.size(); ++i) {
            if (button(labels[i])) pressed.push_back(std::to_string(i));
        }
    });
    const auto widgets = visible_widgets();
    ASSERT_EQ(widgets.size(), labels.size());
    for (const Widget& widget : widgets) user.click(widget.place.center());
    EXPECT_EQ(pressed, (std::vector<std::string>{"0", "1", "2", "3", "4", "5", "6", "7"}));
}

TEST(Widgets, ASmileyStandsBetweenTheHebrewWordsAroundIt) {
    std::string shown;
    // Hebrew runs from right to left, so the first letter of the string must end up at the right.
    // The smiley itself isn't compared.
    SimulatedUser user([&] { shown = from_left_to_right(Drawable("א 😀 ב")); });
    EXPECT_TRUE(shown.starts_with("ב ") && shown.ends_with(" א")) << shown;
}

/// Shows thousands of different characters, as a long list of files does. After that, new
/// characters must still appear.
TEST(Widgets, NewLettersShowHoweverManyHaveShownBefore) {
    std::string shown;
    float unlike_unknown = 0;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        text(shown);
        // Is 0 while the letter has the width of the sign for unknown characters, that is, while
        // its glyph isn't there.
        unlike_unknown = character_width(U'Ж') - character_width(0xFFFD);
    });
    EXPECT_EQ(unlike_unknown, 0);
    char32_t next = 0x4E00;
    for (int page = 0; page < 6; ++page) {
        shown.clear();
        // The counter goes on from page to page, so the six pages show 6000 different characters.
        for (int i = 0; i < 1000; ++i) append_utf8(shown, next++);
        user.look();
    }
    shown = "Ж";
    user.look();
    EXPECT_NE(unlike_unknown, 0);

    shown.clear();
    // Now all 6000 characters are in one text, so none of them can make room for another.
    for (next = 0x4E00; next < 0x4E00 + 6000; ++next) append_utf8(shown, next);
    for (int i = 0; i < 3; ++i) user.look();
    EXPECT_FALSE(glyphs_are_missing());  // the program has stopped trying to fit all glyphs in
    shown = "Ж";
    // These are 600 frames, which leave time for the letter to get its glyph after all.
    for (int i = 0; i < 200; ++i) user.look();
    EXPECT_NE(unlike_unknown, 0) << "though the long text has gone";
}

TEST(Widgets, AFieldKeepsItsTextWhenItIsLeft) {
    std::string name = "Plan";
    int left = 0;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        // Counts how often the field was left with its text, which typing alone must not do.
        left += field("Name", name);
    });
    user.press("Name");
    EXPECT_TRUE(user.toolkit().field_has_focus());
    user.does(Typed{"A ü"});
    EXPECT_EQ(left, 0);
    user.toolkit().leave_field();
    user.look();
    EXPECT_FALSE(user.toolkit().field_has_focus());
    EXPECT_EQ(left, 1);
    EXPECT_NE(name.find("A ü"), std::string::npos);
    EXPECT_EQ(SimulatedUser::sees(), "field \"Name\" = \"" + name + "\"\n");
}

TEST(Widgets, AChoiceOpensItsRowsAndClosesWithOne) {
    const std::vector<std::string> layers{"0", "Walls", "Doors"};
    std::string layer = "0";
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        if (const auto row = choice("Layer", layer, layers)) layer = layers[*row];
    });
    user.press("Layer");
    // The open rows are listed before the field they belong to. press() takes the first match, so
    // a row wins over a field with the same label.
    EXPECT_EQ(SimulatedUser::sees(),
              "button \"0\"\nbutton \"Walls\"\nbutton \"Doors\"\nfield \"Layer\" = \"0\"\n");
    user.press("Walls");
    EXPECT_EQ(SimulatedUser::sees(), "field \"Layer\" = \"Walls\"\n");
}

TEST(Widgets, ADialogCoversAllBehindItAndEnterPressesItsMainButton) {
    bool first = true, second = true;
    int behind = 0, main_of_first = 0;
    SimulatedUser user([&] {
        {
            const Panel panel("p", whole, {});
            // Fills nearly the whole panel, so a click at (20, 20) hits it unless a dialog is in
            // the way.
            behind += button("Behind", {.width = 1400, .height = 880});
        }
        if (first) {
            const Modal modal("First");
            main_of_first += button("OK", {.style = ButtonLook::Main});
        }
        if (second) {
            const Modal modal("Second", 500);
            if (button("Yes", {.style = ButtonLook::Main})) second = false;
            button("No", {.enabled = false});
        }
    });
    user.click({20, 20});
    EXPECT_EQ(behind, 0);
    EXPECT_EQ(SimulatedUser::sees(), "text \"Second\"\nbutton \"Yes\"\nbutton \"No\" off\n");
    // Closes the upper dialog. The first one is uppermost in the frames after that, but must not
    // react to the same Enter.
    user.look({.enter = true});
    EXPECT_FALSE(second);
    EXPECT_EQ(main_of_first, 0);
    user.press("OK");
    EXPECT_EQ(main_of_first, 1);
    first = false;
    user.look();
    EXPECT_FALSE(modal_is_open());
    user.click({20, 20});
    EXPECT_EQ(behind, 1);
}

TEST(Widgets, AFloatingWindowComesBackWhereItWasPut) {
    bool open = true;
    ScreenRect place;
    SimulatedUser user([&] {
        if (!open) return;
        const FloatingWindow window(
            "f", {.place = {100, 100}, .size = {300, 200}, .movable = true, .stays = true});
        place = window.place();
        button("Inside");
    });
    // The rectangle holds edges, not a size: 100 + 300 gives 400 at the right, and 100 + 200 gives
    // 300 at the bottom.
    EXPECT_EQ(place, (ScreenRect{100, 100, 400, 300}));
    // Grabs the window beside its button. Moving by (10, 30) shifts all four edges.
    user.holds({250, 250});
    user.does(PointerMove{260, 280});
    user.lets_go();
    EXPECT_EQ(place, (ScreenRect{110, 130, 410, 330}));
    user.holds({408, 328});  // grabs the lower right corner of the window
    user.does(PointerMove{508, 428});
    user.lets_go();
    EXPECT_EQ(place, (ScreenRect{110, 130, 510, 430}));
    // The layout now leaves out the window for some frames. Its place and size must survive that.
    open = false;
    user.look();
    open = true;
    user.look();
    EXPECT_EQ(place, (ScreenRect{110, 130, 510, 430}));
}

TEST(Widgets, AWindowAsHighAsItsContentIsResizedAtItsEdges) {
    ScreenRect place;
    int buttons = 3;
    SimulatedUser user([&] {
        // The pivot makes the given place the upper right corner, so the window reaches from 200
        // to 500. No height is given, so it follows the content.
        const FloatingWindow window("f", {.place = {500, 100},
                                          .pivot = {1, 0},
                                          .width = 300,
                                          .least = {240, 60},
                                          .movable = true,
                                          .within = whole});
        place = window.place();
        for (int i = 0; i < buttons; ++i) button("Button " + std::to_string(i));
    });
    const float height = place.height();
    buttons = 4;
    user.look();
    EXPECT_GT(place.height(), height);
    const ScreenRect before = place;
    // Grabs the left edge. Dragging it by 50 moves this edge alone, and the height still comes
    // from the four buttons.
    user.holds({200, 150});
    user.does(PointerMove{150, 150});
    user.lets_go();
    EXPECT_EQ(place, (ScreenRect{150, 100, 500, before.bottom}));
}

TEST(Widgets, WhatIsScrolledAwayCanBeReached) {
    int pressed = 0;
    SimulatedUser user([&] {
        const Panel panel("p", whole, {});
        const ScrollArea area("list", {.height = 200});
        for (int i = 0; i < 50; ++i) pressed += button("Row " + std::to_string(i)) ? i : 0;
    });
    // All 50 rows are laid out, so the row is in the list even while it is out of sight.
    const auto is_hidden = [] {
        const auto widgets = visible_widgets();
        return std::ranges::find(widgets, "Row 40", &Widget::label)->hidden;
    };
    EXPECT_TRUE(is_hidden());
    scroll_to_widget("Row 40");
    user.look();
    EXPECT_FALSE(is_hidden());
    user.press("Row 40");
    EXPECT_EQ(pressed, 40);
}

TEST(Widgets, TheCurrentTabComesIntoSight) {
    std::size_t count = 40, current = 39;
    ScreenRect place = whole;
    SimulatedUser user([&] {
        const Panel panel("p", place, {});
        const TabStrip strip("sheets");
        for (std::size_t i = 0; i < count; ++i) {
            tab("Sheet " + std::to_string(i), {.current = i == current});
        }
    });
    const auto is_in_sight = [&] {
        const std::string label = "Sheet " + std::to_string(current);
        const auto widgets = visible_widgets();
        const auto found = std::ranges::find(widgets, label, &Widget::label);
        return found->place.left >= place.left && found->place.right <= place.right;
    };
    EXPECT_TRUE(is_in_sight());
    current = 3;
    user.look();
    EXPECT_TRUE(is_in_sight());
    // The old count becomes the index of the new last tab: current is 40 and count is 41.
    current = count++;  // opens a new tab
    user.look();
    EXPECT_TRUE(is_in_sight());
    // A narrower strip must scroll again, although the current tab is the same.
    place.right = 700;
    user.look();
    EXPECT_TRUE(is_in_sight());
    EXPECT_TRUE(user.at_rest());
}

TEST(Widgets, ATabIsNotShownWithTheSizesOfAnother) {
    std::string_view tab = "Home";
    const auto layout = [&] {
        const Panel panel("p", whole, {});
        const Scope own(tab);
        const Row row;
        {
            const Column column;
            text(tab);
        }
        button("Beside");
    };
    SimulatedUser user(layout);
    EXPECT_FALSE(is_still_settling());
    tab = "Dimensions";
    // Runs a single frame by hand. look() would run three, after which the sizes have settled and
    // there is nothing left to see.
    user.toolkit().begin_frame();
    begin_widgets({});
    layout();
    EXPECT_TRUE(is_still_settling());
    end_widgets();
    user.toolkit().end_frame();
    user.look();
    EXPECT_FALSE(is_still_settling());
}

TEST(Widgets, LinesEndBetweenWords) {
    const std::string cases[][2]{
        {"You can get it at https://quvcad.example/download", "You can get it at |"},
        {"from 0.5,1.25 to 1000.5,2000.75", "from 0.5,1.25 to |"},
    };
    for (const auto& [whole_text, first_line] : cases) {
        std::string first;
        const SimulatedUser user([&first, &whole_text = whole_text] {
            // At 70 percent of its width, the text needs a second line. The point and the comma
            // within "1000.5,2000.75" are no places to break, so the whole pair of numbers moves
            // down.
            const auto lines = lines_of(whole_text, text_extent(whole_text).width * 0.7f);
            first = whole_text.substr(lines->pieces[0].begin, lines->pieces[0].length) + "|";
        });
        EXPECT_EQ(first, first_line);
    }
}

std::string repeated(std::string_view part, std::size_t times) {
    std::string all;
    for (std::size_t i = 0; i < times; ++i) all += part;
    return all;
}

TEST(Widgets, TextsMayBeAsLongAsTheyLike) {
    // These are many words, one endless word, many lines, one letter with 20,000 accents, and
    // bytes that aren't valid UTF-8.
    const std::string texts[]{
        repeated("Wall-12, ", 12'000), std::string(100'000, 'w'),
        repeated("Tür\n", 20'000),     "a" + repeated("\u0301", 20'000),  // accents on one letter
        std::string(100'000, '\x80'),
    };
    // Each round works on a copy, since the fields get the text itself for editing.
    for (std::string text_shown : texts) {
        const auto every_widget = [&] {
            text(text_shown);
            text(text_shown, {.wrap_width = 200});
            button(text_shown, {.tooltip = text_shown});
            bool on = true;
            toggle(text_shown, on);
            option(text_shown, on);
            list_row(text_shown, on);
            menu_row(text_shown, {.shortcut = text_shown});
            choice(text_shown, text_shown, std::span<const std::string>());
            read_only_value(text_shown, text_shown);
            field(text_shown, text_shown);
            field("Lines", text_shown, {.lines = 5});
            const Picture picture("", {100, 100});
            picture.pen.text({0, 0}, text_shown, theme::text);
            picture.pen.text({0, 0}, text_shown, theme::text, TextSize::Body, true);
        };
        // Lays out the same widgets in a scrolled area, in a row and in a form, as each of them
        // gives a text its width in another way.
        SimulatedUser user([&] {
            const Panel panel("p", whole, {});
            button("Above", {.tooltip = text_shown});
            {
                const TabStrip tabs("t", 30);
                tab(text_shown);
            }
            {
                const ScrollArea area("a", {.height = 300, .follow = true});
                every_widget();
            }
            {
                const Row row;
                every_widget();
            }
            const Form form;
            every_widget();
        });
        // The first point is on the button "Above", whose tooltip also has the long text. The
        // wheel then scrolls as far as possible.
        for (const ScreenPoint at : {ScreenPoint{20, 20}, {700, 200}, {20, 400}}) {
            user.does(PointerMove{at.x, at.y});
            user.does(Wheel{0, 1e6});
        }
        // A letter takes four vertices, so ten complete copies of 100,000 letters would already
        // reach this limit. Text out of sight must therefore be left out of the drawing.
        EXPECT_LT(ImGui::GetDrawData()->TotalVtxCount, 4'000'000);
    }
}

}  // namespace
}  // namespace quv::ui
