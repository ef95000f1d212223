#pragma once

#include <filesystem>

namespace quv::session {

/// Checks that fast input gives the same result as slow input. Runs the script of a transcript with
/// a pause after each step. Then runs it again and gives the program up to five successive steps at
/// once, as if it had hung while the user went on typing and clicking. All runs must draw the same
/// objects and print the same messages.
///
/// Prints the first difference and returns the exit status of the process, which is 0 if there is
/// none.
int check_without_pauses(const std::filesystem::path& file);

}  // namespace quv::session
