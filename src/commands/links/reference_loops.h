#pragma once

#include <filesystem>
#include <optional>
#include <string>

#include "model/document.h"

// Keeps attached drawings from containing themselves. Drawings may be attached to each other, or to
// themselves, and each file stores a copy of all drawings that are attached to it. Without this
// check, every Reload would add one more copy inside the innermost one.
namespace quv::commands {

/// Prepares `drawing`, which was read from `file`, so that it can be attached to the drawing in the
/// file `edited`. Removes attached drawings that would contain themselves. For example, if "b" is
/// attached to "a", and "a" to "b", the "a" inside "b" is removed. Returns a message with the names
/// of the removed files, or an empty text.
///
/// Also stores, in each attached drawing that remains, the full path of the file from which it was
/// read.
std::string leave_out_loops(Document& drawing, const std::filesystem::path& file,
                            const std::optional<std::filesystem::path>& edited);

}  // namespace quv::commands
