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
std::mutex recording;  // by one worker at a time

/// Empty when there is no folder for settings.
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

/// Each has a job of its own, since a disk that doesn't answer must not hide the others.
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
    // A line can't hold a path with a line break.
    if (error || file.empty() || path.find('\n') != path.npos) return;
    const std::lock_guard lock(recording);
    Result<std::vector<std::string>> paths = read();
    if (!paths) return;
    std::erase(*paths, path);
    paths->insert(paths->begin(), path);
    if (paths->size() > most_files) paths->resize(most_files);
    logging::unless_done(platform::replace_file(file, join(*paths, "\n")));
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
