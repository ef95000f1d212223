#pragma once

#include <string>

#include "model/document.h"

// What the commands that write texts have in common.
namespace quv::commands {

/// A typed text, in which \P begins another line.
std::string with_line_breaks(const std::string& typed);

/// Of new texts and tables.
double text_height(const Document& document);

}  // namespace quv::commands
