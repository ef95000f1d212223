#pragma once

#include <string>
#include <vector>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/typed_text.h"

// The text field in which the user types, and how input changes its text.
namespace quv::ui {

struct Typing {
    ImGuiID widget = 0;  // the open field; 0: none, so the command line has the keyboard
    /// `text` is the current text. `start` is the text that the field had when it was opened.
    std::string text, start;
    TextEdit edit;
    std::size_t first = 0;  // in a field of one line: the first byte that is in view
    LineMoves moves;
    ImRect box;
    bool has_lines = false;
    bool for_number = false;
    bool in_dialog = false;    // in a dialog, where Enter also presses the default button
    bool beside_list = false;  // Up and Down lead through a list beside the field
    bool takes_whole = false;  // the mouse button is still down after a click that selected all
    bool laid_out = true;      // the field was laid out in this frame
    bool has_typed = false;    // the user has typed something, even if the text reads as before
    bool ends = false, drops = false, by_enter = false;
    std::vector<platform::Event> events;  // input of this frame
};

/// Applies `typing.events` to the text. Returns whether the text has changed. `room` is the width
/// at which a field of several lines wraps its text.
bool type(Typing& typing, float room);

}  // namespace quv::ui
