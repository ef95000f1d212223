#include <gtest/gtest.h>

#include <algorithm>

#include "app/input/command_line.h"
#include "app/pointer/pointer.h"
#include "typing.h"

namespace quv {
namespace {

TEST(RunCommand, AMacroFeedsOnlyItsOwnCommand) {
    Typing t;
    t.app.start("LINE|0,0|10,0|");
    EXPECT_FALSE(t.app.active);
    EXPECT_EQ(t.doc().entities.live_count(), 1u);

    // A macro begins with an unknown command name. The rest of the macro must not answer the
    // running command.
    t.type({"L", "0,0"});
    t.app.start("NOSUCH|5,5|6,6|");
    EXPECT_EQ(t.doc().entities.live_count(), 1u);
    ASSERT_TRUE(t.app.active);

    // CIRCLE ends after its radius. The rest of the macro must not start LINE.
    t.app.start("CIRCLE|0,0|5|LINE|1,1|2,2");
    EXPECT_EQ(t.doc().entities.live_count(), 2u);
    EXPECT_FALSE(t.app.active);
}

/// The message log uses different colours for the user's input, for results and for refusals.
TEST(RunCommand, TellsRefusalsFromResultsAndEchoes) {
    Typing t;
    t.type({"L", "0,0", "10,0", "10,10", "C", "CIRKEL", "SELECTALL", "ERASE", "U", "JOIN", ""});
    const auto tone = [&](std::string_view start) {
        for (const LogLine& line : t.app.log) {
            if (line.text.starts_with(start)) return line.tone;
        }
        throw std::runtime_error("nobody said " + std::string(start));
    };
    for (const auto* echo : {"Command: LINE", "Specify first point: 0,0", "Specify next point"})
        EXPECT_EQ(tone(echo), Tone::Echo) << echo;
    for (const auto* result : {"3 objects erased", "Undo ERASE"})
        EXPECT_EQ(tone(result), Tone::Result) << result;
    EXPECT_EQ(tone("Unknown command"), Tone::Refusal);
}

/// The user types a line of a text and then, without pressing Enter, clicks a tool in the ribbon.
/// The typed line must not be lost.
TEST(RunCommand, EntersTheTextThatStandsInTheCommandLine) {
    Typing t;
    t.type({"TEXT", "0,0", "2.5", "0", "first"});
    t.app.command_line->input = "second";
    t.app.start("LINE");
    EXPECT_EQ(t.doc().entities.live_count(), 2u);
    ASSERT_TRUE(t.app.active);
    EXPECT_EQ(t.app.active->name, "LINE");
    EXPECT_EQ(t.app.command_line->input, "");
}

TEST(RunCommand, HandsTheSelectionOver) {
    Typing t;
    t.type({"L", "0,0", "10,0", "", "SELECTALL"});
    ASSERT_EQ(t.app.space().selection.size(), 1u);
    t.type({"SELECT"});
    EXPECT_EQ(t.app.space().selection.size(), 1u);  // SELECT is running and keeps the selection
    t.app.cancel();
    t.type({"M"});
    EXPECT_EQ(t.last_line(), "Specify base point:");
    EXPECT_TRUE(t.app.space().selection.empty());
    EXPECT_EQ(std::ranges::count(t.app.log, "Specify base point:", &LogLine::text), 1);
}

TEST(RunCommand, TransparentCommandsLeaveTheRunningOneAlone) {
    Typing t;
    t.type({"L", "0,0"});
    t.app.start("PAN");
    EXPECT_TRUE(t.app.cursor->pan_mode);
    ASSERT_TRUE(t.app.active);
    t.app.start("SAVE");
    EXPECT_FALSE(t.app.active);
    EXPECT_FALSE(t.app.cursor->pan_mode);
}

TEST(RunCommand, TheBlockEditorRefusesSomeCommands) {
    Typing t;
    t.app.drawing().block.emplace();
    t.app.drawing().shown = Drawing::Shown::Block;
    for (std::string_view name : {"SAVE", "DXFIN"}) {
        t.type({name});
        EXPECT_EQ(t.last_line(), "Close the block editor first (BCLOSE).") << name;
    }
    t.type({"UNDO"});
    EXPECT_EQ(t.last_line(), "Nothing to undo.");
}

TEST(RunCommand, RecordsAndPlays) {
    Typing t;
    t.type({"ACTRECORD", "L", "0,0", "10,0", "", "C", "5,5", "2", "L", "", "ERASE", "", "ACTSTOP"});
    EXPECT_EQ(t.last_line(), "Recorded 2 drawing commands.");
    t.type({"ACTPLAY"});
    EXPECT_EQ(t.doc().entities.live_count(), 4u);
    EXPECT_FALSE(t.app.active);
}

TEST(RunCommand, RecordsWhatWasDrawnBeforeALayerWasChanged) {
    Typing t;
    t.type({"ACTRECORD", "L", "0,0", "10,0"});
    t.app.edit("Lock", [](EditContext& edit) { edit.layers_mut()[1].locked = true; });
    t.type({"", "ACTSTOP"});
    EXPECT_EQ(t.last_line(), "Recorded 1 drawing commands.");
}

TEST(RunCommand, NothingSnapsWhileNoPointIsAskedFor) {
    Typing t;
    t.type({"L", "0,0", "10,0", "", "POL"});
    t.app.cursor->pointer = t.app.space().view.world_to_screen({0, 0});
    pointer::follow(t.app);
    EXPECT_FALSE(t.app.cursor->point.snapped_to_object());
    t.type({"5"});
    pointer::follow(t.app);
    EXPECT_TRUE(t.app.cursor->point.snapped_to_object());
}

TEST(RunCommand, TrackingPointsGoWithTheirCommand) {
    Typing t;
    t.type({"L"});
    TrackingState& tracking = t.app.cursor->tracking;
    for (const double second : {0, 1}) tracking.rest_on(P{5, 5}, second);
    ASSERT_EQ(tracking.points().size(), 1u);
    t.app.start("CIRCLE");  // removes the point at once, before the next frame
    EXPECT_TRUE(tracking.points().empty());
}

TEST(RunCommand, AnObjectOnALockedLayerStartsNothing) {
    Typing t;
    t.type({"PL", "0,0", "10,0", ""});
    t.app.cursor->pointer = t.app.space().view.world_to_screen({5, 0});
    t.doc().layers[0].locked = true;
    pointer::edit_object(t.app);
    EXPECT_FALSE(t.app.active);
    t.doc().layers[0].locked = false;
    pointer::edit_object(t.app);
    ASSERT_TRUE(t.app.active);
    EXPECT_EQ(t.app.active->name, "PEDIT");
}

}  // namespace
}  // namespace quv
