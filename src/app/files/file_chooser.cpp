#include "app/files/file_chooser.h"

#include <algorithm>

#include "base/text.h"

namespace quv {

namespace fs = std::filesystem;

FileChooser::FileChooser(platform::FileQuestion asked, Then next, Otherwise when_cancelled)
    : question(std::move(asked)),
      then(std::move(next)),
      otherwise(std::move(when_cancelled)),
      name(question.name) {
    std::error_code ignored;
    open_folder(question.folder.empty() ? fs::current_path(ignored) : question.folder);
}

void FileChooser::open_folder(const fs::path& other) {
    std::error_code error;
    fs::path whole = fs::canonical(other, error);
    if (error) {
        why_not = message("{}: {}", other.string(), error.message());
        return;
    }
    folder = std::move(whole);
    list_folder();
}

void FileChooser::list_folder() {
    entries.clear();
    why_not.clear();
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code ignored;
        const std::string shown = entry->path().filename().string();
        const bool is_folder = entry->is_directory(ignored);
        const bool matches =
            question.filters.empty() ||
            platform::has_extension(entry->path(), question.filters[filter].extensions);
        if (!shown.starts_with('.') && (is_folder || matches))
            entries.push_back({shown, is_folder});
    }
    if (error) why_not = message("{}: {}", folder.string(), error.message());
    std::ranges::sort(entries, [](const Entry& a, const Entry& b) {
        return a.is_folder != b.is_folder ? a.is_folder : ascii_lower(a.name) < ascii_lower(b.name);
    });
}

std::optional<fs::path> FileChooser::click(const Entry& entry) {
    constexpr platform::Seconds twice{0.5};
    const platform::Instant now = platform::now();
    const bool chosen = entry.is_folder || (clicked_ == entry.name && now - clicked_at_ < twice);
    clicked_ = name = entry.name;
    clicked_at_ = now;
    replaced.reset();
    return chosen ? answer() : std::nullopt;
}

std::optional<fs::path> FileChooser::answer() {
    // What was clicked has its own blanks.
    const std::string chosen(name == clicked_ ? name : trim(name));
    if (chosen.empty()) return {};
    fs::path file = folder / chosen;  // an absolute path replaces the folder
    std::error_code ignored;
    if (fs::is_directory(file, ignored)) {
        open_folder(file);
        name = question.name;
        return {};
    }
    if (question.save) {
        file = platform::complete_name(file, question, filter);
        if (fs::exists(file, ignored) && replaced != file) {
            replaced = file;
            return {};
        }
    } else if (!fs::exists(file, ignored)) {
        why_not = message("There is no file \"{}\" here.", chosen);
        return {};
    }
    return file;
}

}  // namespace quv
