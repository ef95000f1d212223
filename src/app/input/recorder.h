#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/command.h"
#include "model/edit.h"

namespace quv {

class App;

/// Records commands that draw objects (ACTRECORD), and repeats them (ACTPLAY).
struct ActionRecorder {
    struct Action {
        std::string command;
        std::vector<CommandInput> inputs;
        std::uint64_t step = 0;  // number of the undo step that the command has made
        bool cancelled = false;  // whether the user cancelled the command after these inputs
        bool undone = false;     // whether the step is undone
    };
    bool on = false;
    std::vector<Action> actions;
    std::vector<CommandInput> inputs;  // inputs of the running command so far

    /// Returns what ACTRECORD stores for an input, provided that the command takes the input.
    /// Returns nothing for input that can't be repeated, and while nothing is recorded.
    std::optional<CommandInput> copy_of(const CommandInput& input, std::string_view command,
                                        const Prompt& prompt) const;
    /// Adds a command that has ended to the recording. `step` is the number of its undo step, or 0
    /// if it has drawn nothing.
    void end_command(std::string_view command, std::uint64_t step, bool cancelled);
    /// Notes that a step was undone or redone. `went_to` tells whether the drawing now has the
    /// state before or after the step.
    void follow(const UndoRecord& step, Half went_to);
};

namespace recorder {

void start(App& app);
void stop(App& app);
void play(App& app);

}  // namespace recorder
}  // namespace quv
