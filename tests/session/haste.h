#pragma once

#include <filesystem>

namespace quv::session {

/// Runs the script of a transcript with a pause after each step, and then again with up to five
/// neighbouring steps at once, as if the program had hung while the user typed and clicked ahead.
/// All runs must draw and say the same. Prints the first difference and returns the exit status of
/// the process: 0 if there is none.
int check_in_haste(const std::filesystem::path& file);

}  // namespace quv::session
