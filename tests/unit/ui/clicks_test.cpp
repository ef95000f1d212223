#include <gtest/gtest.h>

#include <algorithm>

#include "app/layers/layer_edits.h"
#include "app/online/updater.h"
#include "app/sheets/sheets.h"
#include "platform/clock.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

namespace quv::ui {
namespace {

using namespace platform;

struct Clicks : testing::Test {
    ManualClock clock;
    MemoryWindow window;
    Program program{window};
    App& app = program.app();

    Clicks() { settle(); }

    void settle() {
        while (program.frame_is_due()) program.frame();
    }
    void does(std::vector<Event> events) {
        program.take(std::move(events));
        settle();
    }
    static std::vector<Event> click(ScreenPoint at, Button button = Button::Left) {
        return {PointerMove{at.x, at.y}, PointerButton{button, true}, PointerButton{button, false}};
    }
    /// Returns the first widget with this label. Skips widgets whose left edge is to the left of
    /// `left`.
    static Widget find(std::string_view label, float left = 0) {
        const std::vector<Widget> widgets = visible_widgets();
        const auto found = std::ranges::find_if(widgets, [&](const Widget& widget) {
            return widget.label == label && widget.place.left >= left;
        });
        return found == widgets.end() ? Widget() : *found;
    }
};

/// The first click of a double click closes a menu. The second click must not pick a point in the
/// drawing behind the menu, even if the menu has been closed for some frames.
TEST_F(Clicks, OfADoubleClickOnAMenuRowPickNoPointBehindIt) {
    app.start("CIRCLE", {P{150, 100}, 5.0});
    app.start("SELECTALL");
    const ScreenPoint place{700, 400};
    does(click(place, Button::Right));
    const ScreenPoint row = find("Move", place.x).place.center();
    does(click(row));
    does(click(row));
    ASSERT_TRUE(app.active);
    EXPECT_EQ(app.active->command.prompt().text, "Specify base point:");
}

/// On a busy machine, the program receives two clicks at once: one that opens a list, and one on a
/// row of this list. It must choose that row.
TEST_F(Clicks, OnAListAndOnOneOfItsRowsChooseThatRow) {
    const ScreenPoint list = find("Color").place.center();
    does(click(list));
    const ScreenPoint row = find("Green").place.center();
    does({KeyPress{Key::Escape}});
    program.take(click(list));
    does(click(row));
    EXPECT_EQ(find("Color").state, "Green");
}

/// On a busy machine, the program receives three events at once: a click that opens a list, a turn
/// of the wheel, and a click on a row. It must choose the row that the wheel has moved under the
/// pointer.
TEST_F(Clicks, AfterATurnOfTheWheelChooseTheRowThatItBrought) {
    for (int i = 0; i < 80; ++i) layers::add(app, {});
    settle();
    const ScreenPoint list = find("Layer").place.center();
    does(click(list));
    const ScreenPoint row = find("Layer9").place.center();
    const std::vector<Event> turn{PointerMove{row.x, row.y}, Wheel{0, -2, {}}};
    does(turn);
    ASSERT_NE(find("Layer9").place.center().y, row.y);
    does({KeyPress{Key::Escape}});
    program.take(click(list));
    program.take(turn);
    does(click(row));
    EXPECT_NE(find("Layer").state, "0");
    EXPECT_NE(find("Layer").state, "Layer9");
}

/// Each turn of the wheel changes the scale in the status bar. The buttons of the status bar must
/// not move.
TEST_F(Clicks, FindTheStatusBarInItsPlaceWhileOneZooms) {
    app.start("CIRCLE", {P{5000, 5000}, 5000.0});
    sheets::activate_layout(app, app.drawing().model.doc.layouts[0].number);
    app.start("MSPACE");
    ASSERT_TRUE(app.drawing().in_viewport());
    const ScreenPoint middle = app.space().view.canvas.center();
    does({PointerMove{middle.x, middle.y}});
    const ScreenRect before = find("Grid").place;
    for (int i = 0; i < 5; ++i) {
        does({Wheel{0, 1, {}}});
        EXPECT_EQ(find("Grid").place, before) << i;
    }
}

TEST_F(Clicks, FindTheStatusBarInItsPlaceOnceLayersAreIsolated) {
    const ScreenRect before = find("Grid").place;
    app.start("CIRCLE", {P{150, 100}, 5.0});
    app.start("SELECTALL");
    app.start("LAYISO");
    does({PointerMove{700, 400}});
    EXPECT_GT(find("Isolated layers").place.width(), 0);
    EXPECT_EQ(find("Grid").place, before);
}

Conversation slow_steps(ManualClock& clock, int& points) {
    Prompt next = ask::point("Next point");
    for (;;) {
        co_await next;
        ++points;
        clock.advance(Seconds(2));
    }
}

TEST_F(Clicks, AfterALongStepAreNotThoseOfADoubleClick) {
    int points = 0;
    app.start("SLOW", slow_steps(clock, points));
    does(click({700, 400}));
    clock.advance(Seconds(0.6));
    does(click({700, 400}));
    EXPECT_EQ(points, 2);
    clock.advance(Seconds(0.2));
    does(click({700, 400}));
    EXPECT_EQ(points, 2);
}

TEST_F(Clicks, MeantForTheDrawingPressNothingInAnOfferThatHasJustAppeared) {
    app.dialogs.open(UpdateOffer{});
    does({PointerMove{700, 400}});
    const ScreenPoint button = find("Later").place.center();
    does(click(button));
    EXPECT_TRUE(app.dialogs.find<UpdateOffer>());
    clock.advance(Seconds(1));
    does(click(button));
    EXPECT_FALSE(app.dialogs.find<UpdateOffer>());
}

/// The release of a mouse button may get lost while the user drags a grip. The program then doesn't
/// know the final place of the grip, so it must cancel the drag.
TEST_F(Clicks, ThatNeverEndDropWhatIsDragged) {
    app.start("CIRCLE", {P{150, 100}, 5.0});
    app.start("SELECTALL");
    const ScreenPoint grip = app.space().view.world_to_screen({155, 100});
    for (const bool is_lost : {true, false}) {
        clock.advance(Seconds(1));  // prevents a double click
        does({PointerMove{grip.x, grip.y}});
        does({PointerButton{Button::Left, true}});
        ASSERT_TRUE(app.active);
        does({PointerMove{grip.x + 100, grip.y}});
        does({PointerButton{.button = Button::Left, .is_lost = is_lost}});
        EXPECT_FALSE(app.active);
        EXPECT_EQ(app.space().doc.entity(0)->as<Circle>()->r == 5, is_lost);
    }
}

}  // namespace
}  // namespace quv::ui
