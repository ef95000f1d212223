#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "platform/clock.h"
#include "platform/memory_window.h"
#include "ui/program.h"

namespace quv::ui {
namespace {

using namespace platform;

TEST(TypingAhead, WaitsForABriefSave) {
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("quvcad-ahead-" + std::to_string(::getpid()));
    use_manual_clock();  // the save is brief, however busy the machine is
    MemoryWindow window;
    Program program(window);
    App& app = program.app();
    app.drawing().path = file;
    program.take({KeyPress{Key::S, {.ctrl = true}}, KeyPress{Key::L}, Typed{"l"},
                  KeyPress{Key::Enter}, Typed{"1,2"}, KeyPress{Key::Enter}});
    while (app.jobs.running() || program.frame_is_due()) program.frame();
    std::filesystem::remove(file);
    EXPECT_EQ(app.drawing().name(), file.filename());
    ASSERT_TRUE(app.active);
    EXPECT_EQ(app.active->name, "LINE");
    EXPECT_EQ(app.active->command.prompt().base, (P{1, 2}));
}

}  // namespace
}  // namespace quv::ui
