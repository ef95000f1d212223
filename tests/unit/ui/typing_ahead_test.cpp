#include <gtest/gtest.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <future>

#include "app/dialogs/notice.h"
#include "app/files/file_chooser.h"
#include "app/input/command_line.h"
#include "platform/clock.h"
#include "platform/memory_window.h"
#include "ui/program.h"
#include "ui/toolkit/widget_notes.h"

namespace quv::ui {
namespace {

using namespace platform;

TEST(TypingAhead, WaitsForABriefSave) {
    const std::filesystem::path file =
        std::filesystem::temp_directory_path() / ("quvcad-ahead-" + std::to_string(::getpid()));
    const ManualClock clock;  // stops the clock, so the save seems to take no time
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

TEST(TypingAhead, IsMeantForWhatFollowsAJobHoweverLongThatTakes) {
    const Event letter = Typed{"l"}, blank = Typed{" "}, enter = KeyPress{Key::Enter},
                escape = KeyPress{Key::Escape};
    struct Case {
        std::vector<Event> typed;
        bool asks;  // whether the job ends with a question
        std::string_view active;
    };
    const Case cases[]{{{letter, enter}, false, "LINE"},
                       {{letter, blank}, false, "LINE"},
                       {{letter, enter, escape}, false, ""},
                       {{letter, enter}, true, ""}};
    ManualClock clock;
    for (const auto& [typed, asks, active] : cases) {
        MemoryWindow window;
        Program program(window);
        App& app = program.app();
        std::promise<void> end;
        app.jobs.start<bool>(
            {.label = "Saving drawing", .window = "File operation"},
            [ended = end.get_future().share()] {
                ended.wait();
                return true;
            },
            [asks = asks](App& app, std::optional<bool>) {
                if (asks) app.dialogs.open(Notice{"Question", "Replace it?"});
            });
        clock.advance(Seconds(5));
        program.take(typed);
        for (int i = 0; i < 5; ++i) program.frame();
        EXPECT_TRUE(app.command_line->input.empty() && !app.active);
        end.set_value();
        while (app.jobs.running() || program.frame_is_due()) program.frame();
        EXPECT_EQ(app.active ? app.active->name : "", active);
        EXPECT_EQ(app.dialogs.any_open(), asks);
    }
}

TEST(TypingAhead, GoesOnInTheNextField) {
    MemoryWindow window;
    Program program(window);
    program.app().start("DIMSTYLE");
    program.frame();
    // Three times Tab: to the list of styles, to the name, and to the first number.
    std::vector<Event> events(3, KeyPress{Key::Tab});
    for (const char* typed : {"12", "34", "56", "78"}) {
        events.insert(events.end(), {Typed{typed}, KeyPress{Key::Tab}});
    }
    program.take(events);
    while (program.frame_is_due()) program.frame();
    const std::vector<Widget> widgets = visible_widgets();
    const std::pair<std::string_view, std::string_view> states[]{
        {"Save as name", "Standard"},   {"Text height", "12"},           {"Arrow size", "34"},
        {"Text / extension gap", "56"}, {"Extension beyond line", "78"}, {"Overall scale", "1"}};
    for (const auto& [label, state] : states) {
        EXPECT_EQ(std::ranges::find(widgets, label, &Widget::label)->state, state) << label;
    }
    EXPECT_EQ(program.app().command_line->input, "");
}

TEST(TypingAhead, CorrectsTheNameOfAMissingFile) {
    MemoryWindow window;
    Program program(window);
    App& app = program.app();
    file_chooser::open(app,
                       FileChooser({.title = "Open"}, [](App&, const std::filesystem::path&) {}));
    while (app.jobs.running() || program.frame_is_due()) program.frame();
    program.take({Typed{"nothing.dxf"}, KeyPress{Key::Enter}, Typed{"nothing.quvcad"}});
    while (app.jobs.running() || program.frame_is_due()) program.frame();
    const auto chooser = app.dialogs.find<FileChooser>();
    EXPECT_EQ(chooser->why_not, "There is no file \"nothing.dxf\" here.");
    EXPECT_EQ(chooser->name, "nothing.quvcad");
}

TEST(TypingAhead, OpensAFolderAndAFileWithTheArrows) {
    namespace fs = std::filesystem;
    const fs::path folder =
        fs::temp_directory_path() / ("quvcad-arrows-" + std::to_string(::getpid()));
    fs::create_directories(folder / "houses");
    for (const char* name : {"a", "b", "c"}) std::ofstream(folder / "houses" / name) << name;
    MemoryWindow window;
    Program program(window);
    App& app = program.app();
    fs::path opened;
    file_chooser::open(app, FileChooser({.title = "Open", .folder = folder},
                                        [&](App&, const fs::path& file) { opened = file; }));
    const auto types = [&](std::vector<Event> events) {
        program.take(std::move(events));
        while (app.jobs.running() || program.frame_is_due()) program.frame();
    };
    const KeyPress down{Key::Down}, up{Key::Up}, enter{Key::Enter};
    types({});
    types({down, enter, down, down, KeyPress{Key::PageDown}, up});
    const std::vector<Widget> widgets = visible_widgets();
    EXPECT_EQ(std::ranges::find(widgets, "Name", &Widget::label)->state, "b");
    types({enter});
    fs::remove_all(folder);
    EXPECT_EQ(opened.filename(), "b");
}

/// Gives events to the program, one by one with pauses, or all at once. Returns all messages, the
/// names of all layers, and the name of the current layer.
std::string outcome_of(const std::vector<Event>& events, bool pauses) {
    MemoryWindow window;
    Program program(window);
    App& app = program.app();
    const auto look = [&] {
        while (program.frame_is_due()) program.frame();
    };
    look();
    for (const Event& event : events) {
        program.take({event});
        if (pauses) look();
    }
    look();
    const Document& drawing = app.space().doc;
    std::string outcome = whole_text(app.log);
    for (const Layer& layer : drawing.layers) outcome += "\n" + layer.name;
    return outcome + "\n" + drawing.layers[drawing.current_layer].name;
}

TEST(TypingAhead, DoesWhatItDoesWithPauses) {
    const KeyPress tab{Key::Tab}, back{Key::Tab, {.shift = true}}, enter{Key::Enter},
        space{Key::Space}, down{Key::Down}, end{Key::End}, up{Key::Up}, escape{Key::Escape},
        search{Key::K, {.ctrl = true}}, palette{Key::Num1, {.ctrl = true}};
    const Typed blank{" "};
    const std::pair<std::vector<Event>, std::string_view> cases[]{
        // The first Enter closes the field, and the second one presses the button that has the
        // focus.
        {{Typed{"la "}, tab, tab, tab, enter, Typed{"Walls"}, enter, enter, Typed{"c "}},
         "\nWalls\nWalls"},
        // If a name has the focus, the space bar opens its field.
        {{Typed{"la "}, tab, tab, tab, enter, enter, space, blank, Typed{"Doors"}, enter},
         "\nDoors\n0"},
        // The arrow keys choose a tool in the search window, which has just opened.
        {{search, Typed{"circle"}, down, down, enter}, "Command: GCCOINCIDENT"},
        // The first keys open another palette. Tab then moves through this palette.
        {{palette, tab, back, enter, end, up, enter, tab, tab, enter}, "Enter block name:"},
        // Once a field or a dialog has closed, the next keys must not go there.
        {{Typed{"qc "}, escape, Typed{"c "}}, "Command: CIRCLE"},
        {{Typed{"la "}, Typed{"options "}, enter, tab, Typed{"x"}, enter}, "Command: OPTIONS"},
        // Escape closes the text editor and keeps its text. The next typed text is a command.
        {{Typed{"mt "}, Typed{"0,0 "}, Typed{"50,50 "}, Typed{"ab"}, escape, escape,
          Typed{"list all "}},
         "Multiline text on layer 0: \"ab\""},
        // If a row of the list has the focus, a typed letter moves the focus back to the search
        // field.
        {{search, Typed{"circ"}, tab, tab, Typed{"le"}, enter}, "Command: CIRCLE"}};
    for (const auto& [events, brings] : cases) {
        const std::string outcome = outcome_of(events, true);
        EXPECT_NE(outcome.find(brings), std::string::npos) << outcome;
        EXPECT_EQ(outcome_of(events, false), outcome);
    }
}

/// Tapping the space bar must repeat the last command, however long each frame takes.
TEST(TappedSpace, RepeatsACommandAlsoWhereTheNextKeyComesBeforeItIsUp) {
    const KeyPress space{Key::Space}, one{Key::Num1};
    const Typed blank{" "};
    const KeyRelease up{Key::Space};
    for (const std::vector<Event>& typed :
         {std::vector<Event>{space, blank, one, Typed{"1,2 "}, up},
          std::vector<Event>{space, blank, up, one, Typed{"1,2 "}}}) {
        ManualClock clock;
        MemoryWindow window;
        Program program(window);
        program.app().start("LINE");
        program.take({KeyPress{Key::Escape}});
        while (program.frame_is_due()) program.frame();
        program.take(typed);
        while (program.frame_is_due()) {
            program.frame();
            clock.advance(Seconds(0.12));
        }
        ASSERT_TRUE(program.app().active);
        EXPECT_EQ(program.app().active->command.prompt().base, (P{1, 2}));
    }
}

TEST(HeldShortcut, TypesNoLetterOnceCtrlIsLetGo) {
    MemoryWindow window;
    Program program(window);
    program.take({KeyPress{Key::Z, {.ctrl = true}}, KeyPress{Key::Z, {.ctrl = true}, true},
                  KeyPress{Key::Z, {}, true}, Typed{"z"}, KeyRelease{Key::Z, {}}, KeyPress{Key::Z},
                  Typed{"z"}, KeyPress{Key::Z, {}, true}, Typed{"z"}});
    while (program.frame_is_due()) program.frame();
    EXPECT_EQ(program.app().command_line->input, "zz");
}

}  // namespace
}  // namespace quv::ui
