#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/command.h"
#include "model/edit.h"

namespace quv {

class App;

/// ACTRECORD writes down what is drawn, ACTPLAY draws it again.
struct ActionRecorder {
    struct Action {
        std::string command;
        std::vector<CommandInput> inputs;
        std::uint64_t step = 0;  // the number of its UndoRecord
        bool cancelled = false;  // after these inputs
        bool undone = false;
    };
    bool on = false;
    std::vector<Action> actions;
    std::vector<CommandInput> inputs;  // of the running command

    /// The input as it is to be written down once the command has taken it.
    std::optional<CommandInput> copy_of(const CommandInput& input, std::string_view command,
                                        const Prompt& prompt) const;
    /// `step` is the number of what it has drawn; 0 for nothing.
    void end_command(std::string_view command, std::uint64_t step, bool cancelled);
    /// A step was undone, or done again.
    void follow(const UndoRecord& step, Half went_to);
};

namespace recorder {

void start(App& app);
void stop(App& app);
void play(App& app);

}  // namespace recorder
}  // namespace quv
