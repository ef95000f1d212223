#pragma once

#include <string>

#include "ui/toolkit/inside.h"

// What was typed into the fields of numbers and is none. It stays there, so that nobody takes
// the old value for what he has typed, until a number is typed or what was typed is dropped.
namespace quv::ui::unread {

struct Unread {
    ImGuiID field;
    std::string text;
    double value;     // of the field, which has not changed
    std::string why;  // a sentence for whoever has typed it
    bool in_dialog = false;
    bool laid_out = true;  // in this frame
};
void note(Unread unread);
void forget(ImGuiID field);
/// Null for a field that shows its value.
const Unread* in(ImGuiID field, double value);
/// In the dialog in front; null when all its fields show their values.
const Unread* first_in_dialog();
void begin_frame();

}  // namespace quv::ui::unread
