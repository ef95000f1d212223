#pragma once

#include <filesystem>

namespace quv::session {

/// Runs a transcript and compares the output. In a transcript, the lines that begin with "> " are
/// the script. The lines below each of them are the output that the program must print for it.
///
/// The program runs in an empty folder, with an empty home folder and an empty folder for temporary
/// files. If there is a folder with the name of the transcript beside it, the files in this folder
/// are copied to where the program runs.
///
/// Prints the differences and returns the exit status of the process, which is 0 if there are none.
int check_transcript(const std::filesystem::path& file);

}  // namespace quv::session
