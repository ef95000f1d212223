#pragma once

#include <filesystem>

namespace quv::session {

/// Runs a transcript: lines that begin with "> " are the script, all others must
/// equal the output in between. It runs in an empty folder with an empty home
/// and temporary folder of its own; a folder beside the transcript with its name
/// is copied there first. Tells the differences; the exit status.
int check_transcript(const std::filesystem::path& file);

}  // namespace quv::session
