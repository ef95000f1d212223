#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <variant>

#include "commands/command.h"

// Every command name of the program, its aliases and how it starts: name
// resolution, HELP, suggestions and the processor all read this. What a command is for
// stands with its tool.
namespace quv {

class App;

namespace commands {

using StartConversation = Conversation (*)(CommandStart);

/// What the application does itself.
using RunInApp = void (*)(App&);

struct Row {
    std::string_view name;
    std::variant<StartConversation, RunInApp> start;
    struct Flags {
        bool refused_in_block_editor = false;
        bool only_in_block_editor = false;
        bool recordable = false;
        bool keeps_selection = false;
        /// It is about what is selected, though it leaves that selected.
        bool reads_selection = false;
        /// Acts at once beside a running command, without an echo.
        bool transparent = false;
        /// Ends the running command itself, since what it does depends on that one.
        bool ends_commands = false;
        /// Begins with the objects on the system's clipboard.
        bool pastes = false;
        /// Works on the whole drawing, its layouts included, while a sheet shows; its
        /// points are still those of the sheet.
        bool edits_drawing = false;
        /// First goes back to the sheet from the viewport through which the model is edited.
        bool leaves_viewport = false;
        /// Neither works on the drawing nor answers in the log, so the start page stays.
        bool needs_no_drawing = false;
        /// Takes or leaves the drawing as it shows: the command before it ends with all that it
        /// has (`App::finish`).
        bool needs_all_shown = false;
        /// Looks at the model and all sheets, which it says when one of them shows.
        bool checks_everything = false;
    } flags;
};

/// In the order in which HELP lists them.
std::span<const Row> rows();
struct Alias {
    std::string_view alias, name;
    bool shown = true;  // beside the command; of several one is enough
};
std::span<const Alias> aliases();
/// The alias that menus and tooltips show, "L" for LINE; empty without one.
std::string_view short_form(std::string_view canonical_name);

const Row* find(std::string_view canonical_name);
/// The canonical name that a typed text stands for.
std::optional<std::string_view> resolve_name(std::string_view text);
/// What to say where it stands for none.
std::string unknown_name(std::string_view text);

}  // namespace commands
}  // namespace quv
