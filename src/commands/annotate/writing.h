#pragma once

#include <string_view>

#include "commands/command.h"
#include "model/document.h"

// Warnings about texts that are too small or too large, for the commands that write texts.
namespace quv::commands {

/// Tells the user if new texts of this height are too small to read in the present view, and that
/// `command` changes the height. Does so only once in each drawing.
void tell_of_small_letters(const Answer& a, double height, std::string_view command);

/// Warns in the same way about dimensions and leaders of this text height. On a sheet, also tells
/// the user if the texts are higher than a tenth of the page: their style is one for the model
/// then.
void tell_of_dimension_letters(const Answer& a, double height);

}  // namespace quv::commands
