/*
 * Applies the input of a frame to the open field. `type` goes through the events in order and
 * inserts typed characters directly. Key presses go to `press`, which offers each one to the
 * movement between lines, then to the clipboard, then to the shortcuts, and leaves the rest to
 * `TextEdit`. All steps change the same `Typing` in place, so each event sees the text and caret
 * that the one before it left.
 */
#include "ui/toolkit/typing.h"

#include <utility>

namespace quv::ui {
namespace {

using platform::Key;
using platform::KeyPress;

/// Cuts, copies or pastes. Returns whether the key was one for the clipboard.
bool use_clipboard(Typing& typing, const KeyPress& press) {
    const auto& [ctrl, shift, alt] = press.mods;
    // A cut also counts as a copy, so one branch serves both: it fills the clipboard and, for a
    // cut, then pastes an empty text over the selection.
    const bool cuts = (ctrl && press.key == Key::X) || (shift && press.key == Key::Delete);
    const bool copies = cuts || (ctrl && (press.key == Key::C || press.key == Key::Insert));
    const bool pastes = (ctrl && press.key == Key::V) || (shift && press.key == Key::Insert);
    if (pastes) {
        const char* clipboard = ImGui::GetClipboardText();
        const std::string words = as_typed(clipboard ? clipboard : "", typing.has_lines);
        if (!words.empty()) typing.edit.paste(typing.text, words);
    } else if (const std::string selected(typing.edit.selected(typing.text));
               copies && !selected.empty()) {
        ImGui::SetClipboardText(selected.c_str());
        if (cuts) typing.edit.paste(typing.text, "");
    }
    // Also true if nothing was selected or the clipboard was empty. Otherwise Shift+Delete without
    // a selection would go on to `TextEdit` as a plain key.
    return copies || pastes;
}

/// Whether the user presses Delete or Backspace in an empty field. This counts as a change if the
/// field stands for the texts of several objects. The field is empty if these texts differ, and the
/// key then empties all of them.
bool empties(const Typing& typing, const KeyPress& press) {
    return typing.text.empty() && (press.key == Key::Delete || press.key == Key::Backspace);
}

void press(Typing& typing, const KeyPress& press, float room) {
    const bool ctrl = press.mods.ctrl;
    if (typing.has_lines) {
        const auto in_sight = static_cast<std::size_t>(typing.box.GetHeight() / theme::line_height);
        // Looked up for each key, because an earlier event of the same frame may have changed the
        // text.
        const WrappedText& lines = wrapped(typing.widget, typing.text, room);
        if (press_in_lines(lines, typing.edit, typing.moves, press.key, press.mods, in_sight))
            return;
    }
    // A key that the lines did not take ends a run of Up and Down. The next run starts from the
    // caret's x at that time.
    typing.moves.column = -1;
    if (use_clipboard(typing, press)) return;
    if (ctrl && press.key == Key::A) return typing.edit.select_all();
    if (ctrl && press.key == Key::Z)
        return press.mods.shift ? typing.edit.redo(typing.text) : typing.edit.undo(typing.text);
    if (ctrl && press.key == Key::Y) return typing.edit.redo(typing.text);
    if (press.key == Key::Enter && typing.has_lines) return typing.edit.insert(typing.text, "\n");
    typing.edit.press(typing.text, press.key, press.mods);
}

}  // namespace

bool type(Typing& typing, float room) {
    if (typing.events.empty()) return false;
    const std::string before = typing.text;
    // The exchange empties `typing.events`, so a second call does not apply the same input again.
    for (const platform::Event& event : std::exchange(typing.events, {})) {
        if (const auto* key = std::get_if<KeyPress>(&event); key && key->key != Key::None) {
            typing.moves.follows_caret = true;
            // Asked before the key is applied: Backspace on the last character is an ordinary
            // change, not a press in an empty field.
            typing.has_typed |= empties(typing, *key);
            press(typing, *key, room);
        } else if (const auto* typed = std::get_if<platform::Typed>(&event)) {
            typing.moves = {};
            typing.has_typed = true;
            const bool is_point = typing.for_number && typed->by_decimal_key;
            typing.edit.insert(
                typing.text, is_point ? std::string(".") : as_typed(typed->text, typing.has_lines));
        }
    }
    // Typing a character and deleting it within one frame gives false here, but `has_typed` stays
    // true.
    const bool changed = typing.text != before;
    typing.has_typed |= changed;
    return changed;
}

}  // namespace quv::ui
