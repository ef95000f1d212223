#pragma once

#include <filesystem>

namespace quv::session {

/// Runs a transcript and compares the output. Lines of the transcript that begin with "> " are the
/// script. All other lines must equal what the program prints after the script line above them. The
/// program runs in an empty folder, with an empty home folder and an empty folder for temporary
/// files. If a folder beside the transcript has its name, its files are copied to where the program
/// runs. Prints the differences and returns the exit status of the process: 0 if there are none.
int check_transcript(const std::filesystem::path& file);

}  // namespace quv::session
