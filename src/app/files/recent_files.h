#pragma once

#include <filesystem>
#include <string>
#include <vector>

// The drawings that were opened last, or saved under a new name, newest first.
namespace quv::recent_files {

std::vector<std::string> load();
/// Puts a drawing at the head of the list. What fails is not worth a message.
void record(const std::filesystem::path& drawing);

}  // namespace quv::recent_files
