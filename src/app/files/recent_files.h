#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace quv {

class App;

struct RecentDrawing {
    std::filesystem::path path;
    bool exists = true;  // whether the file exists; true until a job has looked
};

// The list of recent drawings, the newest first. A drawing goes to the head of the list when it is
// opened, or saved under a new name. A disk may not answer, and the window must not wait for it. So
// background jobs read the list, and find out whether its drawings still exist.
namespace recent_files {

/// Reads the list from the disk.
std::vector<std::string> load();
/// Puts a drawing at the head of the list on the disk. The user isn't told of errors.
void record(const std::filesystem::path& drawing);

/// Puts a drawing at the head of the list, in the background.
void note(App& app, const std::filesystem::path& drawing);
/// Updates `FileState::recent` in the background. To be called when the interface shows the list.
void refresh(App& app);

}  // namespace recent_files
}  // namespace quv
