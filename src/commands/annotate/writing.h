#pragma once

#include <string>
#include <string_view>

#include "model/document.h"

// What the commands that write texts have in common.
namespace quv::commands {

/// A typed text, in which \P begins another line; not where it stood in the text before,
/// as in the name of a folder.
std::string with_line_breaks(std::string_view typed, std::string_view before = {});

/// Of new texts and tables.
double text_height(const Document& document);

}  // namespace quv::commands
