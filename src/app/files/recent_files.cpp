#include "app/files/recent_files.h"

#include <algorithm>
#include <mutex>

#include "app/app.h"
#include "app/files/files.h"
#include "base/logging.h"
#include "base/text.h"
#include "platform/files.h"

namespace quv::recent_files {
namespace {

namespace fs = std::filesystem;

constexpr std::size_t most_files = 12;
constexpr std::string_view refreshing = "Looking for recent drawings";
std::mutex recording;  // held by the job that changes the list

/// Returns the file that holds the list; an empty path if there is no folder for settings.
fs::path list_file() {
    const fs::path folder = platform::settings_folder();
    return folder.empty() ? folder : folder / "recent.txt";
}

Result<std::vector<std::string>> read() {
    const auto content = platform::read_if_present(list_file());
    if (!content) return Failure{content.reason()};
    std::vector<std::string> paths;
    if (!*content) return paths;
    for (const std::string_view line : split(**content, '\n')) {
        if (!line.empty() && paths.size() < most_files) paths.emplace_back(line);
    }
    return paths;
}

std::vector<RecentDrawing>::iterator find(std::vector<RecentDrawing>& recent,
                                          const fs::path& path) {
    return std::ranges::find(recent, path, &RecentDrawing::path);
}

/// Finds out in the background whether a recent drawing exists. Each drawing has a job of its own,
/// so that a disk that doesn't answer holds up no other drawing.
void look_for(App& app, const fs::path& drawing) {
    std::string label = message("Looking for {}", drawing.string());
    if (app.jobs.running(label)) return;
    app.jobs.start<bool>(
        {.label = std::move(label)},
        [drawing] {
            std::error_code ignored;
            return fs::exists(drawing, ignored);
        },
        [drawing](App& app, std::optional<bool> exists) {
            const auto found = find(app.files->recent, drawing);
            if (found != app.files->recent.end()) found->exists = exists.value_or(true);
        });
}

}  // namespace

std::vector<std::string> load() {
    const Result<std::vector<std::string>> paths = read();
    return paths ? *paths : std::vector<std::string>();
}

void record(const fs::path& drawing) {
    std::error_code error;
    const std::string path = fs::absolute(drawing, error).lexically_normal().string();
    const fs::path file = list_file();
    // Each line of the list is a path, so a path with a line break can't be stored.
    if (error || file.empty() || path.find('\n') != path.npos) return;
    const std::lock_guard lock(recording);
    Result<std::vector<std::string>> paths = read();
    if (!paths) return;
    std::erase(*paths, path);
    paths->insert(paths->begin(), path);
    if (paths->size() > most_files) paths->resize(most_files);
    logging::log_if_failed(platform::replace_file(file, join(*paths, "\n")));
}

void note(App& app, const fs::path& drawing) {
    app.jobs.start<Outcome>(
        {.label = "Keeping recent drawings"},
        [drawing]() -> Outcome {
            record(drawing);
            return Done{};
        },
        [](App& app, std::optional<Outcome>) { refresh(app); });
}

void refresh(App& app) {
    if (app.jobs.running(refreshing)) return;
    app.jobs.start<std::vector<std::string>>(
        {.label = std::string(refreshing)}, load,
        [](App& app, std::optional<std::vector<std::string>> paths) {
            std::vector<RecentDrawing>& recent = app.files->recent;
            std::vector<RecentDrawing> known = std::exchange(recent, {});
            for (const std::string& path : paths.value_or(std::vector<std::string>())) {
                const auto before = find(known, path);
                recent.push_back({path, before == known.end() || before->exists});
            }
            for (const RecentDrawing& drawing : recent) look_for(app, drawing.path);
        });
}

}  // namespace quv::recent_files
