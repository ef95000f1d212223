#pragma once

#include <string>

#include "ui/toolkit/inside.h"

// Invalid input in fields, such as "2,5" in a field for numbers. The field goes on showing it until
// the user corrects or drops it. Otherwise the old value would look like what the user has typed.
namespace quv::ui::unread {

/// Invalid input in one field.
struct Unread {
    ImGuiID field;
    std::string text;
    double value;     // of the field; the input has not changed it
    std::string why;  // the sentence that tells the user what is wrong
    bool in_dialog = false;
    bool laid_out = true;  // the field was laid out in this frame
};
void note(Unread unread);
void forget(ImGuiID field);
/// Returns the invalid input of a field, or null if the field shows its value. If `value` has
/// changed meanwhile, the input is forgotten.
const Unread* in(ImGuiID field, double value);
/// Returns invalid input in the dialog in front, or null if there is none.
const Unread* first_in_dialog();
void begin_frame();

}  // namespace quv::ui::unread
