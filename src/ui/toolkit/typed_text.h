#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

#include "app/view/view.h"
#include "ui/toolkit/text_edit.h"
#include "ui/toolkit/theme.h"
#include "ui/toolkit/wrapped_text.h"

// Shows a text in which one types, with its caret and what is selected, and lets the
// mouse select in it. Only what is in sight is drawn.
namespace quv::ui {

struct TypingLook {
    Rgba color = theme::text;
    bool has_keys = true;  // shows the caret
    bool held = false;     // the mouse selects
};

/// The lower end of the caret that was shown last. An input method shows there what it composes.
ScreenPoint below_caret();

/// One line, which scrolls sideways; `first` keeps from where on it is shown.
void show_typed_line(const ScreenRect& place, const std::string& line, TextEdit& edit,
                     std::size_t& first, const TypingLook& look);

/// The text of a widget in lines so wide; kept while the widget is shown.
const WrappedText& wrapped(std::uint32_t widget, const std::string& text, float room);
void forget_wrapped_texts();      // a new frame begins
void forget_all_wrapped_texts();  // the font has changed

/// What else a field of several lines keeps.
struct LineMoves {
    float column = -1;          // where Up and Down stay, unless the caret was moved otherwise
    bool follows_caret = true;  // scrolls to it in this frame
};
/// All of them, in the window that is laid out, which scrolls.
void show_typed_lines(const WrappedText& text, TextEdit& edit, LineMoves& moves,
                      const TypingLook& look);
/// Whether the key moves from line to line.
bool press_in_lines(const WrappedText& text, TextEdit& edit, LineMoves& moves, platform::Key key,
                    platform::Modifiers mods, std::size_t lines_in_sight);

}  // namespace quv::ui
