#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "commands/command.h"

namespace quv {

class App;

/// ACTRECORD writes down what is drawn, ACTPLAY draws it again.
struct ActionRecorder {
    struct Action {
        std::string command;
        std::vector<CommandInput> inputs;
    };
    bool on = false;
    std::vector<Action> actions;
    std::vector<CommandInput> inputs;  // of the running command

    /// The input as it is to be written down once the command has taken it.
    std::optional<CommandInput> copy_of(const CommandInput& input, std::string_view command,
                                        const Prompt& prompt) const;
    void end_command(std::string_view command, bool drew);
};

namespace recorder {

void start(App& app);
void stop(App& app);
void play(App& app);

}  // namespace recorder
}  // namespace quv
