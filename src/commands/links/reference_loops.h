#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "model/document.h"

// Prevents attached drawings that contain themselves. Drawings may attach each other, or
// themselves, and each file holds a copy of what it attaches. Without this check, every Reload
// would add one more copy inside the last one.
namespace quv::commands {

/// Prepares a drawing that was read from `file` to be attached to the drawing `edited`. Removes
/// attached drawings in it that lead back to `file` or to `edited`. Returns a message about what
/// was removed, or an empty text.
///
/// Also stores in each attached drawing that remains where its file is.
std::string leave_out_loops(Document& drawing, const std::filesystem::path& file,
                            const std::optional<std::filesystem::path>& edited);

}  // namespace quv::commands
