#include "app/files/recent_files.h"

#include "base/logging.h"
#include "base/text.h"
#include "platform/files.h"

namespace quv::recent_files {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t most = 12;

/// Empty when there is no folder for settings.
fs::path list_file() {
    const fs::path folder = platform::settings_folder();
    return folder.empty() ? folder : folder / "recent.txt";
}

}  // namespace

std::vector<std::string> load() {
    const fs::path file = list_file();
    if (file.empty()) return {};
    const Result<std::string> content = platform::read_file(file);
    std::vector<std::string> paths;
    if (!content) return paths;
    for (const std::string_view line : split(*content, '\n')) {
        if (!line.empty() && paths.size() < most) paths.emplace_back(line);
    }
    return paths;
}

void record(const fs::path& drawing) {
    std::error_code error;
    const std::string path = fs::absolute(drawing, error).lexically_normal().string();
    const fs::path file = list_file();
    // A line can't hold a path with a line break.
    if (error || file.empty() || path.find('\n') != path.npos) return;
    std::vector<std::string> paths = load();
    std::erase(paths, path);
    paths.insert(paths.begin(), path);
    if (paths.size() > most) paths.resize(most);
    logging::unless_done(platform::replace_file(file, join(paths, "\n")));
}

}  // namespace quv::recent_files
