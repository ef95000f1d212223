#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

#include "platform/window.h"

namespace quv {

/// A key of the whole program. Menus and tooltips write it as it stands in this table.
struct Shortcut {
    /// The command that it starts, or a word of its own for what no command does.
    std::string_view does;
    platform::Key key = platform::Key::None;
    platform::Modifiers mods = {};
    enum When : std::uint8_t {
        Always,       // a field that has the keyboard gives back its text before
        EmptyLine,    // no field has it, nor has the command line any text
        CommandLine,  // which knows whether it means a text or the drawing
    } when = Always;
};

namespace shortcuts {

std::span<const Shortcut> all();
/// All other keys belong to the field that has the keyboard.
bool act_beside_field(const platform::KeyPress& press);
/// "Ctrl+N"; empty for what has no key.
std::string_view of(std::string_view does);
/// "Snap on ({SNAP})" with the key in place of what it does: "Snap on (F9)".
std::string written_in(std::string_view text);

}  // namespace shortcuts
}  // namespace quv
