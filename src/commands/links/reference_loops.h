#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "model/document.h"

// Keeps attached drawings from containing themselves. Drawings may be attached to each other, or to
// themselves, and each file stores a copy of all drawings that are attached to it. Without this
// check, every Reload would add one more copy inside the innermost one.
namespace quv::commands {

/// Prepares a drawing that was read from `file` to be attached to the drawing in the file `edited`.
/// Removes those drawings attached to it that lead back to `file` or to `edited`. Returns a message
/// with the names of the removed files, or an empty text.
///
/// Also stores the full path of its file in each remaining attached drawing.
std::string leave_out_loops(Document& drawing, const std::filesystem::path& file,
                            const std::optional<std::filesystem::path>& edited);

}  // namespace quv::commands
