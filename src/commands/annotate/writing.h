#pragma once

#include <string_view>

#include "commands/command.h"
#include "model/document.h"

// What the commands that write texts have in common.
namespace quv::commands {

/// Says once in a drawing which command makes letters larger, when new ones of this height
/// can't be read in the view.
void tell_of_small_letters(const Answer& a, double height, std::string_view command);

/// The same for dimensions and leaders; on a sheet also when their style is one for the model,
/// with letters as high as the page.
void tell_of_dimension_letters(const Answer& a, double height);

}  // namespace quv::commands
