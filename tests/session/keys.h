#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/window.h"

namespace quv::session {

struct NamedKey {
    platform::Key key = platform::Key::None;
    platform::Modifiers mods;
    std::string typed;  // the character that the key types, such as "a"; empty if it types none
};
/// Reads the name of a key, such as "Escape", "F8", "Ctrl+Shift+P" or "a". Returns nothing if no
/// key has this name.
std::optional<NamedKey> parse_key(std::string_view name);

}  // namespace quv::session
