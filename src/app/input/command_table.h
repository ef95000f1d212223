#pragma once

#include <optional>
#include <span>
#include <string_view>
#include <variant>

#include "commands/command.h"

// The table of all commands: their names, their aliases, and how they start. What a command does is
// explained in the table of tools (app/interface/tools.cpp).
namespace quv {

class App;

namespace commands {

using StartConversation = Conversation (*)(CommandStart);

/// A command that has no conversation: the application carries it out at once, such as SAVE.
using RunInApp = void (*)(App&);

struct Row {
    std::string_view name;
    std::variant<StartConversation, RunInApp> start;
    struct Flags {
        /// Whether the command is refused while the block editor is open.
        bool refused_in_block_editor = false;
        /// Whether the command is refused unless the block editor is open.
        bool only_in_block_editor = false;
        /// Whether ACTRECORD records the command.
        bool recordable = false;
        /// Whether selected objects stay selected when the command begins. Otherwise the command
        /// takes them over: they are no longer selected, but are the answer to the first prompt of
        /// the command if that asks for objects.
        bool keeps_selection = false;
        /// Only for commands with `keeps_selection`: whether the selected objects also answer the
        /// first prompt of the command. Without `keeps_selection`, they always do.
        bool reads_selection = false;
        /// Whether the command acts immediately, while another command goes on running. The log has
        /// no line for such a command.
        bool transparent = false;
        /// Whether the command itself ends another command that is still running. Only UNDO does
        /// so, since it first has to know what the other command has changed. Before other commands
        /// begin, the program ends the running one.
        bool ends_running_command_itself = false;
        /// Whether the command inserts objects from the system's clipboard. The clipboard is then
        /// read before the command begins.
        bool pastes = false;
        /// Whether the command edits the whole drawing with its layouts, even if the user sees only
        /// a sheet. Points that the user gives are still points of that sheet.
        bool edits_drawing = false;
        /// Whether the command leaves a viewport that is being edited, and begins on the sheet.
        bool leaves_viewport = false;
        /// Whether the command needs neither the drawing nor the log. The start page then stays
        /// open.
        bool needs_no_drawing = false;
        /// Whether the command saves, prints or leaves the drawing. If another command is still
        /// running, that one first adds everything that its preview shows (`App::finish`).
        bool finishes_running_command = false;
        /// Whether the command checks the model and all sheets. If the user starts it on a sheet,
        /// the log says so.
        bool checks_everything = false;
    } flags;
};

/// Returns all commands, in the order in which HELP lists them.
std::span<const Row> rows();
struct Alias {
    std::string_view alias, name;
    /// Whether menus and tooltips show the alias beside the command. They show only one alias for
    /// each command.
    bool shown = true;
};
std::span<const Alias> aliases();
/// Returns the alias that menus and tooltips show, such as "L" for LINE; an empty text if there is
/// none.
std::string_view short_form(std::string_view canonical_name);

/// Returns the row of a command; null if there is no such command.
const Row* find(std::string_view canonical_name);
/// Returns the name of the command that a typed text means: "l" gives "LINE". Returns nothing if
/// the text means no command.
std::optional<std::string_view> resolve_name(std::string_view text);
/// Returns the message for a typed text that means no command.
std::string unknown_name(std::string_view text);

}  // namespace commands
}  // namespace quv
