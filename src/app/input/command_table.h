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
        /// The command doesn't start while the block editor is open.
        bool refused_in_block_editor = false;
        /// The command only starts while the block editor is open.
        bool only_in_block_editor = false;
        /// ACTRECORD records the command.
        bool recordable = false;
        /// Selected objects stay selected when the command begins. Without this flag they are
        /// deselected, and answer the first prompt of the command if that asks for objects.
        bool keeps_selection = false;
        /// The selected objects answer the first prompt of the command, though they stay selected
        /// (`keeps_selection`).
        bool reads_selection = false;
        /// The command acts at once, while the running command goes on. The log has no line for it.
        bool transparent = false;
        /// The command itself ends the running command, since its effect depends on what that has
        /// done. Only UNDO does so.
        bool ends_commands = false;
        /// The command inserts objects from the system's clipboard, which is read before it begins.
        bool pastes = false;
        /// The command edits the whole drawing with its layouts, even while a sheet shows. Its
        /// points still are points of that sheet.
        bool edits_drawing = false;
        /// If the model is being edited through a viewport, the command first goes back to the
        /// sheet.
        bool leaves_viewport = false;
        /// The command needs neither the drawing nor the log, so the start page stays open.
        bool needs_no_drawing = false;
        /// The command saves, prints or leaves the drawing. So the running command first adds
        /// everything that its preview shows (`App::finish`).
        bool needs_all_shown = false;
        /// The command checks the model and all sheets. If it is started on a sheet, the log says
        /// so.
        bool checks_everything = false;
    } flags;
};

/// Returns all commands, in the order in which HELP lists them.
std::span<const Row> rows();
struct Alias {
    std::string_view alias, name;
    /// Whether menus and tooltips show the alias beside the command. They show only one for each
    /// command.
    bool shown = true;
};
std::span<const Alias> aliases();
/// Returns the alias that menus and tooltips show, such as "L" for LINE; an empty text if there is
/// none.
std::string_view short_form(std::string_view canonical_name);

/// Returns the row of a command; null if there is no such command.
const Row* find(std::string_view canonical_name);
/// Returns the name of the command that a typed text means: "l" gives "LINE". Returns nothing if it
/// means none.
std::optional<std::string_view> resolve_name(std::string_view text);
/// Returns the message for a typed text that means no command.
std::string unknown_name(std::string_view text);

}  // namespace commands
}  // namespace quv
