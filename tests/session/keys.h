#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "platform/window.h"

namespace quv::session {

struct NamedKey {
    platform::Key key = platform::Key::None;
    platform::Modifiers mods;
    std::string typed;  // the character that comes with it
};
/// "Escape", "F8", "Ctrl+Shift+P", "a".
std::optional<NamedKey> parse_key(std::string_view name);

}  // namespace quv::session
