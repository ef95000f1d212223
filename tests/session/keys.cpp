/*
 * Turns the name of a key in a script into a key code, its modifiers and the character that it
 * types. `parse_key` strips the modifier prefixes first, then looks up the rest in the table of
 * names and falls back on `key_of` for a single character. Case makes no difference in a name. The
 * functions share no state except the constant tables.
 */
#include "session/keys.h"

#include "base/text.h"

namespace quv::session {
namespace {

using platform::Key;

constexpr std::pair<std::string_view, Key> named[]{
    {"Escape", Key::Escape},
    {"Enter", Key::Enter},
    {"Tab", Key::Tab},
    {"Backspace", Key::Backspace},
    {"Delete", Key::Delete},
    {"Insert", Key::Insert},
    {"Space", Key::Space},
    {"Left", Key::Left},
    {"Right", Key::Right},
    {"Up", Key::Up},
    {"Down", Key::Down},
    {"Home", Key::Home},
    {"End", Key::End},
    {"PageUp", Key::PageUp},
    {"PageDown", Key::PageDown},
    {"F1", Key::F1},
    {"F2", Key::F2},
    {"F3", Key::F3},
    {"F4", Key::F4},
    {"F5", Key::F5},
    {"F6", Key::F6},
    {"F7", Key::F7},
    {"F8", Key::F8},
    {"F9", Key::F9},
    {"F10", Key::F10},
    {"F11", Key::F11},
    {"F12", Key::F12},
};
constexpr std::pair<char, Key> marks[]{{'+', Key::Plus},   {'-', Key::Minus}, {',', Key::Comma},
                                       {'.', Key::Period}, {'/', Key::Slash}, {' ', Key::Space}};

// Relies on consecutive values in `Key` for the letters and for the digits: 'c' gives the value of
// Key::A plus 2.
Key after(Key first, char from, char character) {
    return static_cast<Key>(static_cast<int>(first) + character - from);
}

Key key_of(char character) {
    if (character >= 'a' && character <= 'z') return after(Key::A, 'a', character);
    if (character >= 'A' && character <= 'Z') return after(Key::A, 'A', character);
    if (character >= '0' && character <= '9') return after(Key::Num0, '0', character);
    for (const auto& [mark, key] : marks) {
        if (mark == character) return key;
    }
    return Key::None;
}

bool take(std::string_view& name, std::string_view start) {
    // A name that consists of nothing but the prefix is left as it is. So "Ctrl+" names no key,
    // while "Ctrl++" leaves "+", which is Key::Plus.
    if (!starts_ignoring_case(name, start) || name.size() == start.size()) return false;
    name.remove_prefix(start.size());
    return true;
}

}  // namespace

std::optional<NamedKey> parse_key(std::string_view name) {
    NamedKey result;
    for (;;) {
        if (take(name, "Ctrl+"))
            result.mods.ctrl = true;
        else if (take(name, "Shift+"))
            result.mods.shift = true;
        else if (take(name, "Alt+"))
            result.mods.alt = true;
        else
            break;
    }
    for (const auto& [known, key] : named) {
        if (equal_ignoring_case(known, name)) result.key = key;
    }
    if (result.key == Key::None && name.size() == 1) result.key = key_of(name[0]);
    if (result.key == Key::None) return {};
    // With Ctrl or Alt, `typed` stays empty. Otherwise Shift decides the case of a letter, not the
    // spelling: "A" types "a", and "Shift+a" types "A".
    if (!result.mods.ctrl && !result.mods.alt) {
        if (result.key == Key::Space) result.typed = " ";
        if (name.size() == 1)
            result.typed = result.mods.shift ? ascii_upper(name) : ascii_lower(name);
    }
    return result;
}

}  // namespace quv::session
