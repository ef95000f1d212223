/*
 * Holds one table of keys and answers questions about it from both sides: whether a key press is a
 * shortcut, and which key belongs to an action. `of` turns the table once into a map from actions
 * to written keys, and `written_in` uses `of` to fill in the keys within a text. A new row needs
 * no other change here, unless `name_of` has no name for its key.
 */
#include "app/input/shortcuts.h"

#include <algorithm>
#include <string>
#include <unordered_map>

#include "base/text.h"

namespace quv {
namespace {

using platform::Key;

constexpr platform::Modifiers plain{}, ctrl{.ctrl = true}, ctrl_shift{.ctrl = true, .shift = true};

// If several keys have the same action, menus show the first one.
constexpr Shortcut every_key[]{
    {"next drawing", Key::Tab, ctrl},
    {"previous drawing", Key::Tab, ctrl_shift},
    {"HELP", Key::F1},
    {"command history", Key::F2},
    {"object snap", Key::F3},
    {"ISODRAFT", Key::F5},
    {"GRID", Key::F7},
    {"ortho", Key::F8},
    {"SNAP", Key::F9},
    {"polar tracking", Key::F10},
    {"tracking", Key::F11},
    {"dynamic input", Key::F12},
    {"selection cycling", Key::W, ctrl},
    {"tool search", Key::K, ctrl},
    {"CLEANSCREEN", Key::Num0, ctrl},
    {"PROPERTIES", Key::Num1, ctrl},
    {"QUICKCALC", Key::Num8, ctrl},
    {"command line", Key::Num9, ctrl},
    {"QUICKPROPERTIES", Key::P, ctrl_shift},
    {"PLOT", Key::P, ctrl},
    {"erase selection", Key::Delete, plain, Shortcut::EmptyLine},
    {"UNDO", Key::Z, ctrl, Shortcut::EmptyLine},
    {"REDO", Key::Y, ctrl, Shortcut::EmptyLine},
    {"REDO", Key::Z, ctrl_shift, Shortcut::EmptyLine},
    {"NEW", Key::N, ctrl},
    {"OPEN", Key::O, ctrl},
    {"SAVE", Key::S, ctrl},
    {"SAVEAS", Key::S, ctrl_shift},
    {"SELECTALL", Key::A, ctrl, Shortcut::EmptyLine},
    {"COPYCLIP", Key::C, ctrl, Shortcut::EmptyLine},
    {"COPYBASE", Key::C, ctrl_shift, Shortcut::EmptyLine},
    {"CUTCLIP", Key::X, ctrl, Shortcut::EmptyLine},
    {"PASTECLIP", Key::V, ctrl, Shortcut::CommandLine},
    {"PASTEBLOCK", Key::V, ctrl_shift, Shortcut::CommandLine},
};

// Counts from the first key of each group, so F1 to F12, A to Z and Num0 to Num9 must each be
// consecutive in `Key`: F5 lies 4 behind F1, and 4 + 1 gives "F5". Outside these groups, keys
// other than Tab and Delete get an empty name.
std::string name_of(Key key) {
    const auto after = [&](Key first) { return static_cast<int>(key) - static_cast<int>(first); };
    if (key >= Key::F1 && key <= Key::F12) return message("F{}", after(Key::F1) + 1);
    if (key >= Key::A && key <= Key::Z) return {static_cast<char>('A' + after(Key::A))};
    if (key >= Key::Num0 && key <= Key::Num9) return std::to_string(after(Key::Num0));
    return key == Key::Tab ? "Tab" : key == Key::Delete ? "Delete" : "";
}

std::string written(const Shortcut& shortcut) {
    return message("{}{}{}", shortcut.mods.ctrl ? "Ctrl+" : "", shortcut.mods.shift ? "Shift+" : "",
                   name_of(shortcut.key));
}

}  // namespace

std::span<const Shortcut> shortcuts::all() { return every_key; }

bool shortcuts::act_beside_field(const platform::KeyPress& press) {
    return std::ranges::any_of(every_key, [&](const Shortcut& row) {
        // The modifiers must match exactly. Ctrl+S is `Always` and gives true. Ctrl+Z has a row
        // too, but with `EmptyLine`, so in a text field it belongs to the field.
        return row.key == press.key && row.mods == press.mods && row.when == Shortcut::Always;
    });
}

std::string_view shortcuts::of(std::string_view does) {
    // Static, since the returned views point into the strings of this map.
    static const auto by_word = [] {
        std::unordered_map<std::string_view, std::string> found;
        // `emplace` keeps the first entry for an action, so REDO gives "Ctrl+Y" and not
        // "Ctrl+Shift+Z".
        for (const Shortcut& shortcut : every_key) found.emplace(shortcut.does, written(shortcut));
        return found;
    }();
    const auto found = by_word.find(does);
    return found == by_word.end() ? std::string_view() : found->second;
}

std::string shortcuts::written_in(std::string_view text) {
    std::string written;
    for (std::size_t at = 0; at < text.size();) {
        const std::size_t begin = text.find('{', at);
        // If no brace follows, `begin` is npos, and `substr` cuts the excessive length down to the
        // rest of the text.
        written += text.substr(at, begin - at);
        if (begin == std::string_view::npos) break;
        const std::size_t end = text.find('}', begin);
        written += of(text.substr(begin + 1, end - begin - 1));
        at = end == std::string_view::npos ? end : end + 1;
    }
    return written;
}

}  // namespace quv
