#pragma once

#include "commands/command.h"
#include "model/document.h"

// Warnings about texts that are too small or too large, for the commands that write texts.
namespace quv::commands {

/// Warns the user if new texts of this height are too small to read in the present view. Does so
/// only once in each drawing.
void tell_of_small_text(const Answer& a, double height);

/// Warns the user if dimensions or leaders of this text height are too small to read in the present
/// view. Does so only once in each drawing. On a layout, also warns if the text is higher than a
/// tenth of the page, since the current style is then meant for model space.
void tell_of_dimension_text(const Answer& a, double height);

}  // namespace quv::commands
