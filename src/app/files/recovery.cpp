#include "app/files/recovery.h"

#include <algorithm>
#include <new>

#include "app/app.h"
#include "app/dialogs/notice.h"
#include "app/files/autosave.h"
#include "app/files/files.h"
#include "base/logging.h"
#include "base/memory_allowance.h"
#include "base/tasks.h"
#include "base/text.h"
#include "formats/native/native.h"
#include "platform/files.h"
#include "platform/memory.h"

namespace quv::recovery {
namespace {

namespace fs = std::filesystem;

constexpr std::string_view autosave_label = "Autosave";

/// A copy of an unsaved drawing, and the autosave to which it is written.
struct Copy {
    std::shared_ptr<AutosaveFile> file;
    Document drawing;
};

/// Writes one drawing to its autosave. If memory runs out, returns an error and throws no
/// exception, so that the caller can go on with the next drawing.
Outcome write_copy(const Copy& copy) {
    AutosaveFile& file = *copy.file;
    if (file.discarded) return Done{};
    const auto content = [&](const platform::TakePiece& take) {
        io_json::write_drawing(copy.drawing, take);
    };
    platform::Replacement done;
    Outcome written = Done{};
    try {
        written = platform::replace_file(file.path, content, {.locks = true, .report = &done});
    } catch (const std::bad_alloc&) {
        written = Failure{std::string(platform::not_enough_memory)};
    }
    if (done.time) file.lock = done.lock;
    if (file.discarded) file.discard();  // the drawing was saved or closed meanwhile
    if (!written) return Failure{message("{}: {}", file.path.string(), written.reason())};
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

/// Returns a path for an autosave that replaces no earlier one. If the drawing has an autosave
/// already, the new name is the old one with a "+" at its end.
Result<fs::path> free_autosave_path(const App& app, const Drawing& of) {
    if (of.autosave) return autosave::later_name(of.autosave->path);
    if (of.recovered_from) return autosave::later_name(of.recovered_from->path);
    const Result<fs::path> folder = autosave::folder();
    if (!folder) return folder;
    return autosave::new_file(*folder, of.name(), of.serial, files_of_open_drawings(app));
}

/// The drawings to autosave at one time, and the reasons why others can't be written.
struct Round {
    std::vector<Copy> copies;
    std::vector<std::string> failures;
};

/// Copies all unsaved drawings. The drawing that the user sees comes first, since it matters most
/// if the program is killed while it writes the files.
Round copy_unsaved(App& app) {
    std::vector<Drawing*> unsaved;
    for (const auto& open : app.drawings) {
        if (open->has_unsaved_changes()) unsaved.push_back(open.get());
    }
    std::stable_partition(unsaved.begin(), unsaved.end(),
                          [&](Drawing* open) { return open == &app.drawing(); });
    Round round;
    for (Drawing* open : unsaved) {
        if (!open->autosave) {
            const Result<fs::path> path = free_autosave_path(app, *open);
            if (!path) {
                round.failures.push_back(message("{}: {}", open->name(), path.reason()));
                continue;
            }
            open->autosave = std::make_shared<AutosaveFile>(*path);
        }
        round.copies.push_back({open->autosave, open->snapshot()});
    }
    return round;
}

/// Writes all drawings, even if some of them fail. Returns the errors.
std::vector<std::string> write_round(const Round& round) {
    std::vector<std::string> failures = round.failures;
    for (const Copy& copy : round.copies) {
        if (const Outcome written = write_copy(copy); !written) {
            failures.push_back(written.reason());
        }
    }
    return failures;
}

void start_autosave(App& app) {
    app.files->last_autosave = platform::now();
    Round round = copy_unsaved(app);
    const fs::path folder =
        round.copies.empty() ? fs::path() : round.copies.front().file->path.parent_path();
    using Failures = std::vector<std::string>;
    app.jobs.start<Failures>(
        {.label = std::string(autosave_label)},
        [round = std::move(round)] {
            const platform::MemoryLimit limit(platform::MemoryLimit::For::Saving);
            return write_round(round);
        },
        [folder](App& app, std::optional<Failures> failures) {
            if (!failures) failures = {"Writing was interrupted. Save your drawings yourself."};
            for (const std::string& failure : *failures) {
                app.say(Failure{message("Autosave failed: {}", failure)});
            }
            if (failures->empty()) app.say(message("Autosaved to {}", folder.string()));
        });
}

}  // namespace

std::optional<double> autosave_when_due(App& app) {
    const auto is_unsaved = [](const auto& open) { return open->has_unsaved_changes(); };
    // Autosaving waits for short jobs, such as opening a file. It doesn't wait for a file dialog,
    // which may stay open for hours.
    const JobInfo* awaited = app.jobs.awaited();
    const bool is_at_work = awaited && !awaited->asks_user;
    if (app.files->autosave_minutes <= 0 || (is_at_work && !awaited->takes_long()) ||
        app.jobs.running(autosave_label) || std::ranges::none_of(app.drawings, is_unsaved)) {
        return {};
    }
    // If the user waits for a job that has taken long, such as a save to a disk that doesn't
    // answer, the job may never end. So an autosave is due immediately, unless the drawings were
    // autosaved since the job began.
    const bool is_due = is_at_work && app.files->last_autosave <= awaited->start;
    const double left = app.files->autosave_minutes * 60 -
                        platform::Seconds(platform::now() - app.files->last_autosave).count();
    if (left > 0 && !is_due) return left;
    start_autosave(app);
    return {};
}

void autosave_at_once(App& app) {
    // Waits for an autosave that is under way. Otherwise the older autosave might replace the newer
    // one.
    app.jobs.finish(app, autosave_label);
    const UnderAllowance none(nullptr);  // no memory limit: the autosave may use all that is left
    for (const std::string& failure : write_round(copy_unsaved(app))) logging::info(failure);
}

void release_autosaves(App& app) {
    for (const auto& open : app.drawings) {
        if (open->autosave) open->autosave->lock.reset();
        if (!open->recovered_from) continue;
        open->recovered_from->lock.reset();
        for (RecoveredFile& other : open->recovered_from->others) other.lock.reset();
    }
}

bool rescue(const App& app, std::size_t n) {
    if (n >= app.drawings.size()) return false;
    tasks::alone = true;
    // `n` counts from the drawing that the user sees, which has number 0.
    const Drawing& open = *app.drawings[(app.current + n) % app.drawings.size()];
    if (!open.has_unsaved_changes()) return true;
    const Result<fs::path> path = free_autosave_path(app, open);
    // An error is ignored, since the program is ending and can't tell the user.
    if (path) (void)write_copy({std::make_shared<AutosaveFile>(*path), open.snapshot()});
    return true;
}

void discard_autosave(Drawing& of) {
    std::error_code ignored;
    // The user may have saved the drawing to the path of its autosave. This file must not be
    // deleted.
    const auto is_own_file = [&](const fs::path& file) {
        // Two different paths can lead to one file, so the times of the files are compared, too.
        // `of.file_time` is from the last save, since the disk may not answer now.
        return of.path && (file == *of.path || fs::last_write_time(file, ignored) == of.file_time);
    };
    const auto autosaved = std::exchange(of.autosave, nullptr);
    if (autosaved && !is_own_file(autosaved->path)) autosaved->discard();

    const auto recovered = std::exchange(of.recovered_from, std::nullopt);
    if (!recovered) return;
    const auto opened = platform::time_of(recovered->path);
    const auto remove = [&](const RecoveredFile& file) {
        if (is_own_file(file.path) || !autosave::is_in_folder(file.path)) return;
        fs::remove(file.path, ignored);
    };
    remove(*recovered);
    // If the drawing still has unsaved changes, the user has closed it without saving them. Perhaps
    // he did so because the recovered drawing was damaged. So the older autosaves stay.
    if (of.has_unsaved_changes()) return;
    for (const RecoveredFile& other : recovered->others) {
        const auto time = platform::time_of(other.path);
        // Deletes only autosaves that are older than the recovered one. A newer one was probably
        // unreadable. It is kept, since the user has not seen its content.
        if (time && time <= opened) remove(other);
    }
}

void offer(App& app) {
    autosave::remove_unfinished_files();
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
            // Another program may have taken over the drawing meanwhile.
            if (!platform::is_locked(file)) fs::remove(file, ignored);
        }
        const auto list = app.dialogs.find<RecoveryList>();
        if (!list) return;
        std::erase_if(list->drawings,
                      [&](const auto& entry) { return entry.file == unwanted.file; });
    };
    app.dialogs.open(
        Notice{.title = "Delete unsaved changes",
               .text = message("{} has changes that were not saved. Delete them for good?",
                               autosave::shown_name(unwanted.file)),
               .then = remove,
               .loses_work = true});
}

}  // namespace quv::recovery
