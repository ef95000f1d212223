#include "app/files/files.h"

#include <algorithm>
#include <stop_token>
#include <thread>

#include "app/app.h"
#include "app/dialogs/notice.h"
#include "app/drawings/closing.h"
#include "app/drawings/tabs.h"
#include "app/files/attached_drawings.h"
#include "app/files/recent_files.h"
#include "app/files/recovery.h"
#include "app/interface/start_page.h"
#include "app/sheets/viewport_editing.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"
#include "formats/dxf/dxf.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/layouts/title_block.h"
#include "platform/files.h"
#include "platform/memory.h"

// Opens, saves and exports drawings. Jobs read and write the files. They own copies of all data
// that they need, and the App goes on with their results.
namespace quv::files {
namespace {

namespace fs = std::filesystem;

/// When a drawing is opened, its curves are tessellated for a canvas that is at least this many
/// pixels wide, even if the canvas is narrower now.
constexpr double least_width = 400;

std::string seconds(platform::Seconds time) { return format_fixed_decimals(time.count(), 2); }

/// Returns the description of a job that opens a file. If the user cancels the job, the log says
/// so.
JobInfo opening(const std::string& name) {
    const auto give_up = [name](App& app) { app.say(message("Opening {} was canceled.", name)); };
    return {.label = message("Opening {}", name), .window = "Opening", .give_up = give_up};
}

struct OpenRequest {
    fs::path path;
    std::optional<RecoveredFile> recovered;  // only set if `path` is an autosave
    double view_size = 0;
    DisplayToggles toggles;
};
struct Opened {
    std::unique_ptr<Drawing> drawing;
    std::string message;
    /// What an import has left out or repaired. The log shows this text on a line of its own, so
    /// that the user reads it.
    std::string notes;
};

/// Gives a drawing the name of its file.
void take_name(Document& document, const fs::path& file) {
    layout::rename_drawing(document, clean_utf8(file.stem().string()));
}

/// Marks a drawing as recovered from an autosave. The drawing counts as changed until it is saved.
void mark_recovered(Drawing& drawing, const RecoveredFile& from) {
    // The drawing gets the name of its autosave. But if the names differ only in characters that
    // file names can't have, the drawing keeps its own name: "Plan 1/2", and not "Plan 1_2".
    const std::string name = autosave::recovered_name(from.path.stem().string());
    if (autosave::stem_for(drawing.name()) != name) layout::rename_drawing(drawing.model.doc, name);
    drawing.note_change();
    drawing.recovered_from = from;
}

/// Reads the newest autosave that is not damaged. `file.path` is the newest one, and `file.others`
/// has older ones. If an older one was read, it changes places with the damaged file in
/// `file.path`, so that `file.path` always leads to the file that was read.
Result<outside::Loaded> load_recovered(RecoveredFile& file) {
    Result<outside::Loaded> newest = outside::load_file(file.path);
    if (newest) return newest;
    for (RecoveredFile& older : file.others) {
        Result<outside::Loaded> loaded = outside::load_file(older.path);
        if (!loaded) continue;
        std::swap(file.path, older.path);
        std::swap(file.lock, older.lock);
        if (!loaded->notes.empty()) loaded->notes += ' ';
        loaded->notes += "The latest autosave cannot be read, so this is an older one.";
        return loaded;
    }
    return newest;
}

Result<Opened> open_worker(OpenRequest request) {
    const platform::Instant start = platform::now();
    const auto opened = fs::file_time_type::clock::now();
    const auto file_time = platform::time_of(request.path);
    Result<outside::Loaded> loaded =
        request.recovered ? load_recovered(*request.recovered) : outside::load_file(request.path);
    if (!loaded) return Failure{loaded.reason()};
    const platform::Instant read = platform::now();
    // A drawing that was read from a backup gets no `path`. Otherwise the next save would replace
    // the backup.
    const auto original = outside::original_of_backup(request.path);
    if (!request.recovered) take_name(loaded->document, original.value_or(request.path));
    auto drawing = std::make_unique<Drawing>(std::move(loaded->document));
    drawing->disk = platform::disk_of(request.path);
    drawing->file_time = file_time;
    drawing->opened = opened;
    if (request.recovered) {
        mark_recovered(*drawing, *request.recovered);
    } else if (!original && outside::format_of(request.path) == outside::Format::Native) {
        drawing->path = request.path;
    } else {
        drawing->imported_from = request.path;
    }
    Space& model = drawing->model;
    model.scene.rebuild(model.doc, {.view_size = request.view_size}, request.toggles);
    const platform::Instant end = platform::now();
    std::string told = message("Opened {} objects in {} s (read {} s, prepared {} s).",
                               fmt_thousands(model.doc.entities.live_count()), seconds(end - start),
                               seconds(read - start), seconds(end - read));
    return Opened{std::move(drawing), std::move(told), std::move(loaded->notes)};
}

fs::path folder_of(const Drawing& drawing) {
    return drawing.path.value_or(drawing.imported_from).parent_path();
}

/// Whether all layers are hidden. "Defpoints" doesn't count if it is empty, since every drawing has
/// this layer.
bool shows_no_layer(const Document& document) {
    const auto has_objects = [&](const Layer& layer) {
        return !document.entities
                    .indices_where(
                        [&](const Entity& entity) { return &document.layer_of(entity) == &layer; })
                    .empty();
    };
    return std::ranges::none_of(document.layers, [&](const Layer& layer) {
        return layer.shown() &&
               (!equal_ignoring_case(layer.name, "Defpoints") || has_objects(layer));
    });
}

/// The function that shows a drawing that was read: `tabs::open` or `tabs::renew`.
using Show = void (*)(App& app, std::unique_ptr<Drawing> read);

void read_into_tab(App& app, const fs::path& path, const std::optional<RecoveredFile>& recovered,
                   Show show = tabs::open) {
    app.start_page->open = false;
    const std::string name =
        recovered ? autosave::recovered_name(path.stem().string()) : path.filename().string();
    app.say(message("Opening {}...", name));
    const double width =
        std::max(static_cast<double>(app.space().view.canvas.width()), least_width);
    if (!recovered) recent_files::note(app, path);
    app.jobs.start<Result<Opened>>(
        opening(name),
        [request = OpenRequest{path, recovered, width, app.toggles}] {
            return open_worker(request);
        },
        [show](App& app, std::optional<Result<Opened>> result) {
            if (!result) return app.say(Failure{"Opening the file failed."});
            if (!*result) return app.say(result->failure());
            show(app, std::move((*result)->drawing));
            app.say((*result)->message);
            if (!(*result)->notes.empty()) app.say((*result)->notes);
            if (shows_no_layer(app.drawing().model.doc)) app.say("All layers are off or frozen.");
            attached::tell_changed(app);
        });
}

}  // namespace

fs::path backup_of(const fs::path& file) {
    constexpr std::size_t longest = 250;  // bytes; leaves room for ".bak2"
    const std::string start(start_of(file.filename().string(), longest));
    const auto is_taken = [](const fs::path& name) {
        std::error_code ignored;
        return fs::is_directory(name, ignored) || platform::only_its_owner_replaces(name);
    };
    const fs::path first = file.parent_path() / (start + ".bak");
    fs::path backup = first;
    for (int number = 2; is_taken(backup); ++number) {
        backup = first.string() + std::to_string(number);
    }
    return backup;
}

void look_for_dialog(App& app) {
    app.jobs.start<bool>({.label = "Looking for the desktop's file dialog"},
                         platform::has_file_dialog, [](App& app, std::optional<bool> found) {
                             app.files->desktop_asks = found.value_or(false);
                         });
}

void ask(App& app, platform::FileQuestion question, FileChooser::Then then,
         FileChooser::Otherwise otherwise) {
    if (question.folder.empty()) question.folder = app.files->last_folder;
    if (question.folder.empty()) question.folder = folder_of(app.drawing());
    FileChooser::Then take = [then = std::move(then)](App& app, const fs::path& file) {
        app.files->last_folder = file.parent_path();
        then(app, file);
    };
    const auto ask_here = [question, take, otherwise](App& app) {
        file_chooser::open(app, FileChooser(question, take, otherwise));
    };
    if (!app.files->desktop_asks) return ask_here(app);
    std::stop_source wait;
    const auto give_up = [wait, ask_here](App& app) mutable {
        wait.request_stop();
        ask_here(app);
    };
    using Answer = Result<platform::FileAnswer>;
    app.jobs.start<Answer>(
        {.label = "Choose a file in the window that has opened.",
         .window = "File dialog",
         .asks_user = true,
         .give_up = give_up},
        [question, stop = wait.get_token()] { return platform::ask_for_file(question, stop); },
        [ask_here, take, otherwise](App& app, std::optional<Answer> answer) {
            if (!answer || !*answer) {
                app.files->desktop_asks = false;
                ask_here(app);
            } else if (const platform::FileAnswer& file = **answer) {
                take(app, *file);
            } else if (otherwise) {
                otherwise(app);
            }
        });
}

namespace {

/// Whether a job that the user has cancelled may still write to this file. Users mostly cancel a
/// job because the disk doesn't answer. So this function doesn't ask the disk whether two paths
/// lead to the same file, and only compares the paths.
bool is_given_up_but_goes_on(App& app, const fs::path& target) {
    std::vector<FileState::GivenUp>& given_up = app.files->given_up;
    std::erase_if(given_up, [](const FileState::GivenUp& other) { return other.job.expired(); });
    return std::ranges::count(given_up, target, &FileState::GivenUp::target) > 0;
}

}  // namespace

void write(App& app, Writing job) {
    const auto follow = [label = job.label, target = job.target, then = std::move(job.then),
                         otherwise = std::move(job.otherwise),
                         start = platform::now()](App& app, std::optional<Outcome> outcome) {
        const bool written = outcome && *outcome;
        if (written) {
            app.say(message("{}: {} in {} s.", label, target.string(),
                            seconds(platform::now() - start)));
        } else {
            app.say(Failure{outcome ? message("{} failed: {}", label, outcome->reason())
                                    : "The file worker stopped before completing the write."});
        }
        if (const auto& next = written ? then : otherwise) next(app);
    };
    if (is_given_up_but_goes_on(app, job.target)) {
        return follow(app,
                      Failure{"The disk has not responded since the last attempt was canceled"});
    }
    const auto cancellation = std::make_shared<platform::Cancellation>();
    const auto give_up = [cancellation, follow, label = job.label, target = job.target](App& app) {
        if (cancellation->cancel()) {
            app.files->given_up.push_back({target, cancellation});
            app.say(message("{} was canceled. Nothing was written to {}.", label, target.string()));
        } else {
            follow(app, Done{});  // too late to cancel: the file is complete
        }
    };
    app.jobs.start<Outcome>(
        {.label = job.label, .window = "File operation", .give_up = give_up},
        [write = std::move(job.write), cancellation] { return write(*cancellation); }, follow);
}

void choose_and_open(App& app) {
    ask(app,
        {.title = "Open",
         .filters = {{"Drawings", {"quvcad", "dxf", "json"}}, {"All files", {"*"}}},
         .folder = folder_of(app.drawing())},
        [](App& app, const fs::path& file) { open(app, file); });
}

void choose_and_import_dxf(App& app) {
    ask(app,
        {.title = "Import DXF",
         .filters = {{"DXF", {"dxf"}}, {"All files", {"*"}}},
         .folder = folder_of(app.drawing())},
        [](App& app, const fs::path& file) { open(app, file); });
}

std::vector<FileInUse> files_in_use(const App& app) {
    std::vector<FileInUse> files;
    for (const auto& open : app.drawings) {
        if (open->path) files.push_back({open->serial, *open->path, open->disk});
    }
    return files;
}

std::optional<std::uint64_t> drawing_with_file(const fs::path& file,
                                               const std::vector<FileInUse>& in_use) {
    const auto disk = platform::disk_of(file);
    const auto found = std::ranges::find_if(in_use, [&](const FileInUse& other) {
        if (other.path == file) return true;
        // The file of an open drawing on another disk can't be the same as `file`. So `equivalent`
        // isn't called for it, since that disk may not answer.
        std::error_code ignored;
        return disk && other.disk.value_or(*disk) == *disk &&
               fs::equivalent(other.path, file, ignored);
    });
    return found == in_use.end() ? std::nullopt : std::optional(found->drawing);
}

namespace {

/// Shows the tab of a drawing whose file the user wants to open again. With two tabs for one file,
/// a save of one would replace the changes of the other. If the file has changed since it was read,
/// and the drawing has not, reads the file again.
void show_open(App& app, std::uint64_t drawing, const fs::path& path,
               std::optional<fs::file_time_type> time) {
    const auto found = std::ranges::find(app.drawings, drawing, &Drawing::serial);
    tabs::show(app, static_cast<std::size_t>(found - app.drawings.begin()));
    app.finish();
    const Drawing& shown = app.drawing();
    const bool is_newer = time && shown.file_time && time != shown.file_time;
    if (is_newer && !shown.has_unsaved_changes()) {
        return read_into_tab(app, path, {}, tabs::renew);
    }
    app.say(message(is_newer ? "{} is already open with unsaved changes, but its file has changed "
                               "since then. Saving keeps both versions."
                             : "{} is already open.",
                    path.filename().string()));
}

}  // namespace

void open(App& app, const fs::path& path) {
    if (app.is_busy()) return;
    struct Place {
        std::optional<std::uint64_t> drawing;
        std::optional<fs::file_time_type> time;
    };
    app.jobs.start<Place>(
        opening(path.filename().string()),
        [path, in_use = files_in_use(app)] {
            return Place{drawing_with_file(path, in_use), platform::time_of(path)};
        },
        [path](App& app, std::optional<Place> place) {
            if (!place || !place->drawing) return read_into_tab(app, path, {});
            show_open(app, *place->drawing, path, place->time);
        });
}

void open_recovered(App& app, const RecoveredFile& file) { read_into_tab(app, file.path, file); }

namespace {

/// Carries out the action that follows a save. If the user has to know something about the file, a
/// dialog tells him first, since the action may close the window.
void go_on_with_news(App& app, const TabAction& then, const std::string& news) {
    if (news.empty()) return closing::go_on(app, then);
    app.dialogs.open(
        Notice{"Drawing saved", news, [then](App& app) { closing::go_on(app, then); }});
}

constexpr std::string_view saving = "Saving drawing";

/// Gives the current drawing the name of its file after a save. That doesn't count as a change.
void take_name(App& app, const fs::path& target) {
    Drawing& saved = app.drawing();
    const std::string old = saved.name();
    take_name(saved.model.doc, target);
    if (saved.name() == old) return;
    const std::uint64_t changes = saved.changes;
    app.update_after_change(saved.model, {.layouts = true});
    saved.changes = changes;
}

/// What the job of a save needs to know.
struct SaveRequest {
    fs::path target;
    Document copy;
    std::uint64_t drawing;
    std::vector<FileInUse> in_use;
    /// Whether the drawing was read from an autosave or a backup. The file that the save replaces
    /// may then have newer changes.
    bool is_older_version;
    std::optional<fs::file_time_type> file_time;
    fs::file_time_type opened;
};
/// What the job of a save reports when it ends.
struct Saved {
    platform::Replacement done;
    bool was_known = false;  // whether the drawing was saved to or read from this file before
    bool can_retry = false;  // whether another save in the same folder could work
};

std::string news_of_kept(const platform::Replacement& done) {
    if (!done.kept_as) return {};
    return message("The previous file is kept as {}.", done.kept_as->string());
}

/// Returns what the user should know about the file that was at `target` before a save: that it had
/// been deleted, or that it held a version from someone else. Returns an empty text if neither has
/// happened.
std::string news_of_others(const fs::path& target, const Saved& saved) {
    if (saved.was_known && !saved.done.had_old_file) {
        return message("{} no longer existed and was created again.", target.string());
    }
    return news_of_kept(saved.done);
}

/// Returns a rule that keeps an old file if somebody may still need it after a new file has taken
/// its name. `must_keep` examines the old file. If it returns true, the old file is renamed to
/// "Plan-replaced1.quvcad".
platform::KeepRule kept_beside(const fs::path& target, std::string extension,
                               std::function<bool(const fs::path&)> must_keep) {
    constexpr std::size_t longest = 200;  // bytes; leaves room for "-replaced1" and the extension
    const std::string stem(start_of(target.stem().string(), longest));
    return {std::move(must_keep), (target.parent_path() / (stem + "-replaced")).string(),
            std::move(extension)};
}

/// Returns the rule that decides whether the old file is kept under another name when a save
/// replaces it. The old file is kept if it may hold a version that this user has never seen:
/// - If the drawing was read from an autosave or a backup: always.
/// - If the old file is the drawing's own file (`is_own`): if the time of the file has changed
///   since this program read or wrote it.
/// - If it is any other file: if it was changed after the drawing was opened.
platform::KeepRule keep_if_unseen(const SaveRequest& save, bool is_own) {
    const auto is_unseen = [is_older_version = save.is_older_version,
                            known = is_own ? save.file_time : std::nullopt,
                            opened = save.opened](const fs::path& file) {
        const auto time = platform::time_of(file);
        return is_older_version || (known ? time != known : time > opened);
    };
    return kept_beside(save.target, ".quvcad", is_unseen);
}

Outcome save_worker(const SaveRequest& save, platform::Cancellation& cancellation, Saved& saved) {
    saved.can_retry = true;
    const platform::MemoryLimit limit(platform::MemoryLimit::For::Saving);
    const auto user = drawing_with_file(save.target, save.in_use);
    if (user && user != save.drawing) {
        return Failure{message("{} is open in another tab.", save.target.string())};
    }
    saved.was_known = user && save.file_time;
    const auto content = [&](const platform::TakePiece& take) {
        io_json::write_drawing(save.copy, take);
    };
    Outcome written = platform::replace_file(save.target, content,
                                             {.backup = backup_of(save.target),
                                              .keep_rule = keep_if_unseen(save, user.has_value()),
                                              .report = &saved.done,
                                              .cancellation = &cancellation});
    if (!written) saved.can_retry = !platform::forbids_replacement(save.target);
    return written;
}

void save_to(App& app, const fs::path& target, const std::optional<TabAction>& then) {
    // A file with the extension .dxf would be read as DXF, but a save writes another format.
    if (outside::format_of(target) == outside::Format::Dxf) {
        return app.say(Failure{"Saving drawing failed: use EXPORTDXF to write a DXF file."});
    }
    sheets::viewport_edit_sync_view(app);
    const Drawing& drawing = app.drawing();
    SaveRequest request{.target = target,
                        .copy = drawing.snapshot(),
                        .drawing = drawing.serial,
                        .in_use = files_in_use(app),
                        .is_older_version = drawing.recovered_from || drawing.is_opened_backup(),
                        .file_time = drawing.file_time,
                        .opened = drawing.opened};
    take_name(request.copy, target);
    const auto report = std::make_shared<Saved>();
    write(app, {.label = std::string(saving),
                .target = target,
                .write =
                    [request = std::move(request), report](platform::Cancellation& cancellation) {
                        return save_worker(request, cancellation, *report);
                    },
                .then =
                    [target, then, report, changes = drawing.changes](App& app) {
                        // A window has covered the program while the job ran. So the user can't
                        // have changed to another drawing, and the current one is the drawing that
                        // was saved.
                        Drawing& saved = app.drawing();
                        if (saved.path != target) recent_files::note(app, target);
                        take_name(app, target);
                        saved.path = target;
                        saved.disk = report->done.disk;
                        saved.file_time = report->done.time;
                        saved.saved_changes = changes;
                        const std::string news = news_of_others(target, *report);
                        if (!news.empty()) app.say(news);
                        if (saved.changes != changes) return;
                        recovery::discard_autosave(saved);
                        if (then) go_on_with_news(app, *then, news);
                    },
                .otherwise =
                    [target, report](App& app) {
                        // The save may have failed in its last step, after the new file has
                        // replaced the old one.
                        Drawing& failed = app.drawing();
                        const platform::Replacement& done = report->done;
                        if (failed.path == target && done.time) failed.file_time = done.time;
                        tell_of_kept_version(app, done);
                        if (!report->can_retry) {
                            app.say(
                                "Your changes are not saved. Use SAVEAS to save them in another "
                                "folder.");
                        }
                    }});
}

void export_dxf(App& app, const fs::path& target) {
    if (outside::format_of(target) != outside::Format::Dxf) {
        return app.say(Failure{"Exporting DXF failed: the name must end in .dxf."});
    }
    const auto done = std::make_shared<platform::Replacement>();
    const auto write_copy =
        [target, done, copy = app.drawing().snapshot()](platform::Cancellation& cancellation) {
            const auto content = [&](const platform::TakePiece& take) {
                io_dxf::write_dxf_r12(copy, take);
            };
            return replace_by_export(target, content, *done, &cancellation);
        };
    write(app, {.label = "Exporting DXF",
                .target = target,
                .write = write_copy,
                .then = [done](App& app) { tell_of_kept_version(app, *done); }});
}

/// Returns the file name that the dialog for a save proposes. For an opened backup that is the name
/// of the original, or "Plan-backup.quvcad" if the original is open, too.
std::string proposed_name(const App& app) {
    const Drawing& on = app.drawing();
    const bool is_taken =
        on.is_opened_backup() && std::ranges::any_of(app.drawings, [&](const auto& other) {
            return other->path == outside::original_of_backup(on.imported_from);
        });
    return on.name() + (is_taken ? "-backup" : "") + ".quvcad";
}

}  // namespace

Outcome replace_by_export(const fs::path& target, const platform::Content& content,
                          platform::Replacement& done, platform::Cancellation* cancellation) {
    const auto is_foreign = [](const fs::path& file) { return !io_dxf::is_own_export(file); };
    return platform::replace_file(
        target, content,
        {.backup = backup_of(target),
         .keep_rule = kept_beside(target, target.extension().string(), is_foreign),
         .report = &done,
         .cancellation = cancellation});
}

void tell_of_kept_version(App& app, const platform::Replacement& done) {
    if (done.kept_as) app.say(news_of_kept(done));
}

void save(App& app, std::optional<TabAction> then) {
    if (const auto& path = app.drawing().path) return save_to(app, *path, then);
    save_as(app, std::move(then));
}

void save_as(App& app, std::optional<TabAction> then) {
    const Drawing& on = app.drawing();
    ask(app,
        {.save = true,
         .title = "Save",
         .filters = {{"quvCAD drawing", {"quvcad"}}},
         .folder = folder_of(on),
         .name = proposed_name(app),
         .refused = {"dxf"}},
        [then](App& app, const fs::path& target) { save_to(app, target, then); });
}

void finish_saving(App& app) {
    constexpr int most_milliseconds = 5000;
    for (int waited = 0; app.jobs.running(saving) && waited < most_milliseconds; ++waited) {
        if (!app.jobs.take_results(app)) std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
}

void choose_and_export_dxf(App& app) {
    const auto choose_target = [](App& app) {
        const Drawing& on = app.drawing();
        ask(app,
            {.save = true,
             .title = "Export DXF",
             .filters = {{"DXF", {"dxf"}}},
             .folder = folder_of(on),
             .name = on.name() + ".dxf",
             .refused = {"quvcad"}},
            [](App& app, const fs::path& target) { export_dxf(app, target); });
    };
    const auto notice = io_dxf::export_loss_notice(app.drawing().snapshot());
    if (!notice) return choose_target(app);
    app.dialogs.open(Notice{"DXF compatibility", *notice, choose_target});
}

}  // namespace quv::files
