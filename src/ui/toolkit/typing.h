#pragma once

#include <string>
#include <vector>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/typed_text.h"

// What is typed into the one field that has the keyboard.
namespace quv::ui {

struct Typing {
    ImGuiID widget = 0;  // 0: the command line has the keyboard
    std::string text, start;
    TextEdit edit;
    std::size_t first = 0;  // of one line: from where on it is shown
    LineMoves moves;
    ImRect box;
    bool has_lines = false;
    bool for_number = false;
    bool in_dialog = false;    // where Enter goes on to the main button
    bool beside_list = false;  // to which the arrows may lead
    bool takes_whole = false;  // the click that opened it has selected everything
    bool laid_out = true;      // in this frame
    bool has_typed = false;    // also if the text reads as before
    bool ends = false, drops = false, by_enter = false;
    std::vector<platform::Event> events;  // of this frame
};

/// Lets the events act on the text, whose lines are as wide as `room` where it has several.
/// Whether it has changed.
bool type(Typing& typing, float room);

}  // namespace quv::ui
