#pragma once

#include <string>

#include "ui/toolkit/inside.h"

// What was typed into the fields of numbers and is none. It stays there, so that nobody takes
// the old value for what he has typed, until a number is typed or what was typed is dropped.
namespace quv::ui::unread {

/// `value` is that of the field, which has not changed.
void note(ImGuiID field, const std::string& text, double value);
void forget(ImGuiID field);
/// Null for a field that shows its value.
const std::string* text_in(ImGuiID field, double value);
/// For a tooltip.
std::string why(std::string_view text);
/// A field of the dialog in front; 0 when all of them show their values.
ImGuiID first_in_dialog();
void begin_frame();

}  // namespace quv::ui::unread
