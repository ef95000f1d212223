#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "commands/log_line.h"
#include "commands/prompt.h"

namespace quv {

class App;
struct Tool;

/// The text field at the foot of the window: what is typed, what was typed
/// before, and which commands the text may mean.
struct CommandLineState {
    std::string input;
    std::vector<std::string> history;  // oldest first
    std::vector<const Tool*> suggestions;
    std::string query;  // what the suggestions were made for
    std::optional<std::size_t> highlighted;
    std::string last_command;  // which Enter repeats

    /// The input was edited: finds the suggestions for it, and ends the browsing.
    void suggest();
    void forget_suggestions();
    /// Drops what is typed.
    void clear();
    /// Highlights the next or the previous suggestion, around the ends.
    void highlight(int step);

    void remember(std::string_view line);
    /// Shows an older or a newer line of the history in place of the input.
    void browse_older();
    void browse_newer();
    bool browsing() const { return browsed_.has_value(); }

  private:
    std::optional<std::size_t> browsed_;
    std::string typed_;  // the input before browsing
};

std::string whole_text(std::span<const LogLine> log);
/// The commands that a message log names, the newest first, each once, at most 12.
std::vector<std::string_view> recent_commands(std::span<const LogLine> log);

namespace command_line {

/// Whether what is typed may name a command: none runs, or one that only a grip has begun.
bool takes_names(const App& app);
/// Enter in the command line. Whether the line was taken.
bool submit(App& app);
/// One typed line: a command, an input for the running one, or a refusal. Whether it was
/// taken.
bool type(App& app, std::string_view line);
/// Enter, whoever presses it. Where objects are asked for, it hands over what is selected.
bool enter(App& app);
/// For whatever else answers the running command, such as a click. What was typed but not
/// entered would join the next entry, so it is dropped, unless the answer is refused.
void answer(App& app, CommandInput input);
/// Tab in the command line: the typed number becomes the distance of the next point.
/// Whether it did.
bool lock_length(App& app);

}  // namespace command_line
}  // namespace quv
