#pragma once

#include <filesystem>

namespace quv::session {

/// Runs the script of a transcript with a pause after each step, and then again with up to five
/// neighbouring steps heard at once, as on a machine that has stood still meanwhile. Tells where
/// haste draws or says something else; the exit status.
int check_in_haste(const std::filesystem::path& file);

}  // namespace quv::session
