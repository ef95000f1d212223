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

/// The state of the command line, the text field at the foot of the window: the typed text, earlier
/// input, and the commands that the text may mean.
struct CommandLineState {
    std::string input;
    std::vector<std::string> history;  // earlier input, the oldest first
    std::vector<const Tool*> suggestions;
    std::string query;                       // text for which the suggestions were found
    std::optional<std::size_t> highlighted;  // index of the highlighted suggestion
    std::string last_command;                // command that Enter repeats

    /// Finds suggestions for the typed text, and stops browsing the history. To be called after
    /// each change of the text.
    void suggest();
    void forget_suggestions();
    /// Clears the typed text and its suggestions.
    void clear();
    /// Highlights the next suggestion, or the previous one if `step` is negative. After the last
    /// suggestion, the first one follows.
    void highlight(int step);

    /// Adds a line to the history.
    void remember(std::string_view line);
    /// Replaces the typed text by the next older or newer line of the history. After the newest
    /// line, the typed text comes back.
    void browse_older();
    void browse_newer();
    bool browsing() const { return browsed_.has_value(); }

  private:
    std::optional<std::size_t> browsed_;  // index of the line of the history that the user sees
    std::string typed_;                   // typed text before the user browsed the history
};

/// Returns all lines of the log as one text.
std::string whole_text(std::span<const LogLine> log);
/// Returns the commands that were started according to the log: at most 12, the newest first, each
/// once.
std::vector<std::string_view> recent_commands(std::span<const LogLine> log);

namespace command_line {

/// Whether a typed text may be the name of a command. This is the case while no command runs, and
/// during the command that begins when the user takes a grip.
bool takes_names(const App& app);
/// Enters the text of the command line. Returns whether the text was taken.
bool submit(App& app);
/// Handles a line that the user has typed: the name of a command, or an input for the running
/// command. Returns whether the line was taken. If not, the user has been told why.
bool type(App& app, std::string_view line);
/// Answers the running command with Enter. If the command asks for objects, it gets the selected
/// objects.
bool enter(App& app);
/// Answers the running command by other means than the command line, such as a click. If the
/// command takes the answer, text that was typed but not entered is dropped, since it would mix
/// with the next input.
void answer(App& app, CommandInput input);
/// Handles Tab in the command line. Locks the typed number as the first value of the next point:
/// its distance, the width of a rectangle, or the x coordinate. Another number or the pointer then
/// gives the second value. Returns false if the command asks for no such point.
bool lock_length(App& app);

}  // namespace command_line
}  // namespace quv
