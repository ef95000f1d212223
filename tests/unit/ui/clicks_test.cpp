#include <gtest/gtest.h>

#include <algorithm>

#include "platform/clock.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

namespace quv::ui {
namespace {

using namespace platform;

/// The menu that got the first click has been gone for some frames by the second one.
TEST(DoubleClick, OnAMenuRowPicksNoPointBehindIt) {
    const ManualClock clock;
    MemoryWindow window;
    Program program(window);
    App& app = program.app();
    const auto settle = [&] {
        while (program.frame_is_due()) program.frame();
    };
    const auto click = [&](ScreenPoint at, Button button) {
        program.take(
            {PointerMove{at.x, at.y}, PointerButton{button, true}, PointerButton{button, false}});
        settle();
    };
    app.start("CIRCLE", {P{150, 100}, 5.0});
    app.start("SELECTALL");
    const ScreenPoint place{700, 400};
    click(place, Button::Right);
    const std::vector<Widget> widgets = visible_widgets();
    const auto row = std::ranges::find_if(widgets, [&](const Widget& widget) {
        return widget.label == "Move" && widget.place.left >= place.x;
    });
    ASSERT_NE(row, widgets.end());
    click(row->place.center(), Button::Left);
    click(row->place.center(), Button::Left);
    ASSERT_TRUE(app.active);
    EXPECT_EQ(app.active->command.prompt().text, "Specify base point:");
}

}  // namespace
}  // namespace quv::ui
