#pragma once

#include "commands/command.h"
#include "model/document.h"

// Warnings that new texts are too small or too large. The commands that write texts call these
// functions.
namespace quv::commands {

/// Warns the user if new texts of this height are too small to read at the current zoom. Does so
/// only once in each drawing.
void tell_of_small_text(const Answer& a, double height);

/// Warns the user if dimensions or leaders with texts of this height are too small to read at the
/// current zoom. Does so only once in each drawing.
///
/// On a layout, also warns if the text is higher than a tenth of the page. The current dimension
/// style is then meant for model space, and not for layouts.
void tell_of_dimension_text(const Answer& a, double height);

}  // namespace quv::commands
