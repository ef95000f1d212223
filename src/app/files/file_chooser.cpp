#include "app/files/file_chooser.h"

#include <algorithm>

#include "app/app.h"
#include "base/letters.h"
#include "base/text.h"
#include "platform/process.h"

namespace quv {

namespace fs = std::filesystem;

namespace {

std::string why_not(const fs::path& place, const std::error_code& error) {
    return message("{}: {}", place.string(), error.message());
}

FileChooser::Found look_into(const fs::path& folder) {
    std::error_code error;
    const fs::path whole = fs::canonical(folder, error);
    if (error) return {.why_not = why_not(folder, error)};
    FileChooser::Found found{.folder = whole};
    for (fs::directory_iterator entry(whole, error), end; !error && entry != end;
         entry.increment(error)) {
        std::error_code ignored;
        std::string shown = entry->path().filename().string();
        if (!shown.starts_with('.')) {
            found.entries.push_back({std::move(shown), entry->is_directory(ignored)});
        }
    }
    if (error) found.why_not = why_not(whole, error);
    std::ranges::sort(found.entries, [](const auto& a, const auto& b) {
        return a.is_folder != b.is_folder ? a.is_folder : folded(a.name) < folded(b.name);
    });
    return found;
}

/// Returns the folder with which the dialog begins: the wanted one or, if that is gone, the next
/// one above it. If only the root is left, returns the user's home folder. An empty path stands for
/// the current folder of the program.
fs::path first_folder(const fs::path& wanted) {
    std::error_code error;
    fs::path folder = wanted.empty() ? fs::current_path(error) : fs::absolute(wanted, error);
    while (!fs::is_directory(folder, error) && folder.has_relative_path()) {
        folder = folder.parent_path();
    }
    // The root folder has only the system's files. So the dialog begins there only if `wanted` is
    // the root folder itself.
    const bool is_left = folder.has_relative_path() || folder == wanted;
    return is_left ? folder : fs::path(platform::environment("HOME").value_or("/"));
}

/// Returns the file with this name. If there is none, tries the extensions of the filters, since
/// tabs show names without extensions: "Plan" finds "Plan.quvcad".
fs::path find_named(const fs::path& file, const platform::FileQuestion& question) {
    std::error_code error;
    if (fs::exists(file, error)) return file;
    for (const platform::FileFilter& filter : question.filters) {
        for (const std::string& extension : filter.extensions) {
            for (const std::string& ending : {extension, ascii_upper(extension)}) {
                const fs::path whole = file.string() + "." + ending;
                if (fs::exists(whole, error)) return whole;
            }
        }
    }
    return file;
}

/// Looks for the file or folder that the user has named. `complete` adds the extension to a file
/// name.
FileChooser::Found look_for(const fs::path& named,
                            const std::function<fs::path(const fs::path&)>& complete) {
    std::error_code error;
    if (fs::is_directory(named, error)) {
        FileChooser::Found found = look_into(named);
        found.file = named;
        return found;
    }
    const fs::path folder = fs::canonical(named.parent_path(), error);
    if (error) return {.why_not = why_not(named.parent_path(), error)};
    const fs::path file = complete(folder / named.filename());
    return {.file = file, .exists = fs::exists(file, error)};
}

}  // namespace

FileChooser::FileChooser(platform::FileQuestion asked, Then next, Otherwise when_cancelled)
    : question(std::move(asked)),
      then(std::move(next)),
      otherwise(std::move(when_cancelled)),
      name(question.name) {
    std::error_code ignored;
    folder = fs::current_path(ignored) / question.folder;
}

FileChooser::Look FileChooser::begin() const {
    return [wanted = question.folder] { return look_into(first_folder(wanted)); };
}

FileChooser::Look FileChooser::open_folder(const fs::path& other) const {
    return [other] { return look_into(other); };
}

std::optional<FileChooser::Look> FileChooser::answer() const {
    // Spaces at the ends of a typed name are ignored. Spaces in the name of a clicked file belong
    // to the name.
    const std::string chosen(name == clicked_ ? name : trim(name));
    if (chosen.empty()) return {};
    const auto complete = [question = question, filter = filter](const fs::path& file) {
        return question.save ? platform::complete_name(file, question, filter)
                             : find_named(file, question);
    };
    // `folder` has no effect if the user has typed an absolute path.
    return [file = folder / chosen, complete] { return look_for(file, complete); };
}

std::optional<FileChooser::Look> FileChooser::click(const Entry& entry) {
    if (entry.is_folder) return open_folder(folder / entry.name);
    constexpr platform::Seconds twice{0.5};
    const platform::Instant now = platform::now();
    const bool is_taken = clicked_ == entry.name && now - clicked_at_ < twice;
    choose(entry);
    clicked_at_ = now;
    return is_taken ? answer() : std::nullopt;
}

void FileChooser::choose(const Entry& entry) {
    if (entry.is_folder) return;
    clicked_ = name = entry.name;
    replaced.reset();
}

std::optional<fs::path> FileChooser::take(Found found) {
    why_not = std::move(found.why_not);
    if (replaced != found.file) replaced.reset();
    if (found.folder) {
        if (!found.file.empty())
            // The name field had the name of a folder, which is open now. So the field gets the
            // proposed file name again.
            name = question.name;
        folder = std::move(*found.folder);
        all_ = std::move(found.entries);
        choose_filter(filter);
        return {};
    }
    if (!why_not.empty()) return {};
    if (question.save && found.exists && !replaced) {
        replaced = found.file;
        return {};
    }
    if (!question.save && !found.exists) {
        why_not = message("There is no file \"{}\" here.", name);
        return {};
    }
    return found.file;
}

void FileChooser::choose_filter(std::size_t row) {
    if (question.save && row != filter &&
        platform::has_extension(name, question.filters[filter].extensions)) {
        name = fs::path(name).replace_extension(question.filters[row].extensions.front()).string();
        replaced.reset();
    }
    filter = row;
    entries.clear();
    std::ranges::copy_if(all_, std::back_inserter(entries), [&](const Entry& entry) {
        return entry.is_folder || question.filters.empty() ||
               platform::has_extension(entry.name, question.filters[filter].extensions);
    });
}

namespace file_chooser {

void open(App& app, FileChooser chooser) {
    FileChooser::Look first = chooser.begin();
    app.dialogs.open(std::move(chooser));
    look(app, std::move(first));
}

namespace {

void follow(App& app, FileChooser::Found found) {
    const auto chooser = app.dialogs.find<FileChooser>();
    if (!chooser) return;
    const auto file = chooser->take(std::move(found));
    if (file) {
        app.dialogs.close<FileChooser>();
        chooser->then(app, *file);
    } else if (chooser->replaced) {
        // Opens a new dialog for the question whether to replace the file. So no input that the
        // user typed before the question can answer it.
        app.dialogs.open(FileChooser(*chooser));
    } else {
        chooser->asks_name = true;
    }
}

}  // namespace

void look(App& app, FileChooser::Look at_disk) {
    const auto ask_again = [](App& app) {
        if (const auto chooser = app.dialogs.find<FileChooser>()) chooser->asks_name = true;
    };
    app.jobs.start<FileChooser::Found>({.label = "Reading folder",
                                        .window = "Choose a file",
                                        .offers_cancel = true,
                                        .give_up = ask_again},
                                       std::move(at_disk),
                                       [](App& app, std::optional<FileChooser::Found> found) {
                                           if (found) follow(app, std::move(*found));
                                       });
}

}  // namespace file_chooser
}  // namespace quv
