#pragma once

#include <string>

#include "ui/toolkit/inside.h"

// Invalid input in fields, such as "2,5" in a field for numbers. The field goes on showing this
// input until the user corrects or drops it. If the field showed its old value instead, the user
// could take that for the input.
namespace quv::ui::invalid_input {

/// Invalid input in one field.
struct InvalidInput {
    ImGuiID field;
    std::string text;
    double value;     // value of the field, which the invalid input has not changed
    std::string why;  // the sentence that tells the user what is wrong
    bool in_dialog = false;
    bool laid_out = true;  // the field was laid out in this frame
};
void note(InvalidInput input);
void forget(ImGuiID field);
/// Returns the invalid input of a field, or null if it has none. `value` is the current value of
/// the field. If it has changed since the input was typed, the input is forgotten.
const InvalidInput* in(ImGuiID field, double value);
/// Returns the first invalid input in the front dialog, or null if there is none.
const InvalidInput* first_in_dialog();
void begin_frame();

}  // namespace quv::ui::invalid_input
