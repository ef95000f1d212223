#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "model/document.h"

// Drawings may attach each other, and themselves. Each file holds a copy of what it
// attaches, so whatever leads back would grow with every Reload.
namespace quv::commands {

/// Lets the attached drawings in a file remember where they come from, also inside others.
/// What shows the drawing that is edited, or a file that leads there, is taken out. Returns
/// a sentence about that, or nothing.
std::string leave_out_loops(Document& drawing, const std::filesystem::path& file,
                            const std::optional<std::filesystem::path>& edited);

}  // namespace quv::commands
