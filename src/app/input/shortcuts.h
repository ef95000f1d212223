#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/window.h"

namespace quv {

/// A key that works in the whole program. Menus and tooltips take the names of the keys from this
/// table.
struct Shortcut {
    /// The name of the command that the key starts, or a name for an action that is no command,
    /// such as "ortho".
    std::string_view does;
    platform::Key key = platform::Key::None;
    platform::Modifiers mods = {};
    enum When : std::uint8_t {
        Always,       // the key works everywhere, even in a text field
        EmptyLine,    // the key works only if no text field is active and the command line is empty
        CommandLine,  // the command line handles the key, since Ctrl+V can paste text or objects
    } when = Always;
};

namespace shortcuts {

std::span<const Shortcut> all();
/// Whether a key press is a shortcut that also works in a text field. All other keys belong to the
/// text field.
bool act_beside_field(const platform::KeyPress& press);
/// Returns the key for an action as menus show it, such as "Ctrl+N"; an empty text if there is
/// none.
std::string_view of(std::string_view does);
/// Returns a text in which keys replace the names of actions: "Snap on ({SNAP})" becomes "Snap on
/// (F9)".
std::string written_in(std::string_view text);

}  // namespace shortcuts
}  // namespace quv
