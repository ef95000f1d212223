/*
 * Draws the interface in a window of 1280 by 800 until no frame is due, and checks that the labels
 * of two tools, looked up by command, are among the visible widgets.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "app/interface/tools.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

namespace quv::ui {
namespace {

TEST(Ribbon, OpensPanelsBeforeOthersGrow) {
    platform::MemoryWindow window({1280, 800});
    Program program(window);
    do program.frame();
    while (program.frame_is_due());
    const auto widgets = visible_widgets();
    for (const std::string_view command : {"MTEXT", "BEDIT"}) {
        EXPECT_TRUE(std::ranges::count(widgets, tools::find(command)->label, &Widget::label))
            << command;
    }
}

}  // namespace
}  // namespace quv::ui
