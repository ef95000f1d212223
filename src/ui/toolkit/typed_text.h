#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "app/view/view.h"
#include "ui/toolkit/text_edit.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wrapped_text.h"

// Draws a text that the user edits, with its caret and selection, and lets the user select text
// with the mouse. Only the part in view is drawn.
namespace quv::ui {

struct TypingLook {
    Rgba color = theme::text;
    bool has_keys = true;  // the field has the keyboard, so its caret is shown
    bool held = false;     // the user holds the mouse button in the text to select
};

/// Returns the lower end of the caret that was drawn last. An input method shows there what it
/// composes.
ScreenPoint below_caret();

/// Draws a text in one line, which scrolls sideways to show the caret. `first` is the first byte
/// that is in view. The caller keeps it from frame to frame.
void show_typed_line(const ScreenRect& place, const std::string& line, TextEdit& edit,
                     std::size_t& first, const TypingLook& look);

/// Returns the text of a widget, broken into lines of the width `room`. The result is cached while
/// the widget is shown.
const WrappedText& wrapped(std::uint32_t widget, const std::string& text, float room);
void forget_wrapped_texts();      // drops the lines of widgets that are no longer shown
void forget_all_wrapped_texts();  // called when the font changes

/// What a field of several lines remembers about its caret.
struct LineMoves {
    float column = -1;          // x at which Up and Down keep the caret; -1: its current x
    bool follows_caret = true;  // scrolls to the caret in this frame
};
/// Draws a text in several lines. The window that is being laid out scrolls them.
void show_typed_lines(const WrappedText& text, TextEdit& edit, LineMoves& moves,
                      const TypingLook& look);
/// Moves the caret for keys that depend on the lines, such as Up and End. Returns false for all
/// other keys.
bool press_in_lines(const WrappedText& text, TextEdit& edit, LineMoves& moves, platform::Key key,
                    platform::Modifiers mods, std::size_t lines_in_sight);

}  // namespace quv::ui
