#include "app/files/recovery.h"

#include <algorithm>
#include <new>

#include "app/app.h"
#include "app/dialogs/notice.h"
#include "app/files/autosave.h"
#include "app/files/files.h"
#include "base/tasks.h"
#include "base/text.h"
#include "formats/native/native.h"
#include "platform/files.h"
#include "platform/memory.h"

namespace quv::recovery {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view autosave_label = "Autosave";

struct Copy {
    std::shared_ptr<AutosaveFile> file;
    Document drawing;
};

Outcome write_copies(const std::vector<Copy>& copies) {
    for (const auto& [file, drawing] : copies) {
        if (file->discarded) continue;
        const auto content = [&drawing = drawing](const platform::TakePiece& take) {
            io_json::write_drawing(drawing, take);
        };
        platform::Replacement done;
        const Outcome written =
            platform::replace_file(file->path, content, {.locks = true, .report = &done});
        if (done.time) file->lock = done.lock;
        if (file->discarded) file->discard();  // while it was being written
        if (!written) return Failure{message("{}: {}", file->path.string(), written.reason())};
    }
    return Done{};
}

std::vector<fs::path> files_of_open_drawings(const App& app) {
    std::vector<fs::path> files;
    for (const auto& open : app.drawings) {
        if (open->autosave) files.push_back(open->autosave->path);
        if (open->recovered_from) files.push_back(open->recovered_from->path);
    }
    return files;
}

/// Beside the file that the drawing has already. Without one, a name that neither another
/// drawing has, nor a file that an ended process with our number has left.
Result<fs::path> free_autosave_path(const App& app, const fs::path& folder, const Drawing& of) {
    if (of.autosave) return autosave::name_beside(of.autosave->path);
    if (of.recovered_from) return autosave::name_beside(of.recovered_from->path);
    const std::vector<fs::path> taken = files_of_open_drawings(app);
    for (std::uint64_t number = of.serial;; ++number) {
        fs::path path = folder / autosave::file_name(of.name(), number);
        std::error_code error;
        const fs::file_type present = fs::symlink_status(path, error).type();
        if (present == fs::file_type::none) return Failure{error.message()};
        if (present == fs::file_type::not_found && !std::ranges::count(taken, path)) return path;
    }
}

/// The drawing that shows comes first.
Result<std::vector<Copy>> copy_unsaved(App& app) {
    const Result<fs::path> folder = autosave::folder();
    if (!folder) return Failure{folder.reason()};
    std::vector<Drawing*> unsaved;
    for (const auto& open : app.drawings) {
        if (open->has_unsaved_changes()) unsaved.push_back(open.get());
    }
    std::stable_partition(unsaved.begin(), unsaved.end(),
                          [&](Drawing* open) { return open == &app.drawing(); });
    std::vector<Copy> copies;
    for (Drawing* open : unsaved) {
        if (!open->autosave) {
            const Result<fs::path> path = free_autosave_path(app, *folder, *open);
            if (!path) return Failure{path.reason()};
            open->autosave = std::make_shared<AutosaveFile>(*path);
        }
        copies.push_back({open->autosave, open->snapshot()});
    }
    return copies;
}

void start_autosave(App& app) {
    app.files->last_autosave = platform::now();
    Result<std::vector<Copy>> copies = copy_unsaved(app);
    if (!copies) return app.say(message("Autosave failed: {}", copies.reason()));

    const fs::path folder = copies->front().file->path.parent_path();
    app.jobs.start<Outcome>(
        {.label = std::string(autosave_label)},
        [copies = std::move(*copies)] {
            const platform::MemoryLimit limit(platform::MemoryLimit::For::Saving);
            return write_copies(copies);
        },
        [folder](App& app, std::optional<Outcome> outcome) {
            if (outcome && *outcome) return app.say(message("Autosaved to {}", folder.string()));
            app.say(message("Autosave failed: {}",
                            outcome ? outcome->reason() : "The file worker stopped."));
        });
}

}  // namespace

std::optional<double> autosave_when_due(App& app) {
    const auto is_unsaved = [](const auto& open) { return open->has_unsaved_changes(); };
    // A dialog may stay open for hours; only a file that is being written is not long.
    const JobInfo* awaited = app.jobs.awaited();
    if (app.files->autosave_minutes <= 0 || (awaited && !awaited->asks_user) ||
        app.jobs.running(autosave_label) || std::ranges::none_of(app.drawings, is_unsaved)) {
        return {};
    }
    const double left = app.files->autosave_minutes * 60 -
                        platform::Seconds(platform::now() - app.files->last_autosave).count();
    if (left > 0) return left;
    start_autosave(app);
    return {};
}

void autosave_at_once(App& app) {
    // An older copy must not arrive after the newest.
    app.jobs.finish(app, autosave_label);
    const Result<std::vector<Copy>> copies = copy_unsaved(app);
    if (!copies) return;
    // The last memory serves for this, and what doesn't fit must not keep the others back.
    const UnderAllowance none(nullptr);
    for (const Copy& copy : *copies) {
        try {
            write_copies({copy});
        } catch (const std::bad_alloc&) {
        }
    }
}

bool rescue(const App& app, std::size_t n) {
    if (n >= app.drawings.size()) return false;
    tasks::alone = true;
    // The drawing that shows comes first.
    const Drawing& open = *app.drawings[(app.current + n) % app.drawings.size()];
    const Result<fs::path> folder = autosave::folder();
    if (!folder || !open.has_unsaved_changes()) return true;
    const Result<fs::path> path = free_autosave_path(app, *folder, open);
    if (path) write_copies({{std::make_shared<AutosaveFile>(*path), open.snapshot()}});
    return true;
}

void discard_autosave(Drawing& of) {
    std::error_code ignored;
    // Nobody forbids to save a drawing under the very name of its autosave.
    const auto is_own_file = [&](const fs::path& file) {
        return of.path && fs::equivalent(file, *of.path, ignored);
    };
    const auto autosaved = std::exchange(of.autosave, nullptr);
    if (autosaved && !is_own_file(autosaved->path)) autosaved->discard();

    const auto recovered = std::exchange(of.recovered_from, std::nullopt);
    const Result<fs::path> folder = autosave::folder();
    if (!recovered || !folder) return;
    const auto remove = [&](const RecoveredFile& file) {
        if (is_own_file(file.path) || !platform::is_plain_file_in(file.path, *folder)) return;
        fs::remove(file.path, ignored);
    };
    remove(*recovered);
    // Somebody who gives the drawing up may have found it damaged.
    if (!of.has_unsaved_changes()) std::ranges::for_each(recovered->older, remove);
}

void offer(App& app) {
    app.dialogs.open(RecoveryList{autosave::files_of_ended_programs(files_of_open_drawings(app))});
}

void open(App& app, std::size_t row) {
    const auto list = app.dialogs.take<RecoveryList>();
    if (list && row < list->drawings.size()) {
        files::open_recovered(app, autosave::take_for_recovery(list->drawings[row]));
    }
}

void remove(App& app, std::size_t row) {
    const auto list = app.dialogs.find<RecoveryList>();
    if (!list || row >= list->drawings.size()) return;
    const RecoveryEntry unwanted = list->drawings[row];
    const auto remove = [unwanted](App& app) {
        std::vector<fs::path> files = unwanted.older;
        files.push_back(unwanted.file);
        std::error_code ignored;
        for (const fs::path& file : files) {
            // Another program may have recovered the drawing meanwhile.
            if (!platform::is_locked(file)) fs::remove(file, ignored);
        }
        const auto list = app.dialogs.find<RecoveryList>();
        if (!list) return;
        std::erase_if(list->drawings,
                      [&](const auto& entry) { return entry.file == unwanted.file; });
    };
    app.dialogs.open(Notice{"Delete unsaved changes",
                            message("{} has changes that were not saved. Delete them for good?",
                                    autosave::shown_name(unwanted.file)),
                            remove});
}

}  // namespace quv::recovery
