#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace quv {

class App;

struct RecentDrawing {
    std::filesystem::path path;
    bool exists = true;  // as far as is known
};

// The drawings that were opened last, or saved under a new name, newest first. They may lie
// on a disk that doesn't answer, and so may the list.
namespace recent_files {

std::vector<std::string> load();
/// Puts a drawing at the head of the list. What fails is not worth a message.
void record(const std::filesystem::path& drawing);

/// The same in the background.
void note(App& app, const std::filesystem::path& drawing);
/// Brings `FileState::recent` up to date soon, for those who show it.
void refresh(App& app);

}  // namespace recent_files
}  // namespace quv
