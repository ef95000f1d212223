#include "app/files/files.h"

#include <algorithm>

#include "app/app.h"
#include "app/drawings/closing.h"
#include "app/drawings/tabs.h"
#include "app/files/recent_files.h"
#include "app/files/recovery.h"
#include "app/interface/notice.h"
#include "app/interface/start_page.h"
#include "app/sheets/viewport_editing.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"
#include "formats/dxf/dxf.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/layout.h"
#include "platform/files.h"
#include "platform/memory.h"

// Workers own all that they use; the App follows their results.
namespace quv::files {
namespace {

namespace fs = std::filesystem;

constexpr double least_width = 400;  // of a canvas, for the resolution of a scene

std::string seconds(platform::Seconds time) { return format_fixed_decimals(time.count(), 2); }

std::optional<fs::file_time_type> time_of(const fs::path& file) {
    std::error_code error;
    const fs::file_time_type time = fs::last_write_time(file, error);
    return error ? std::nullopt : std::optional(time);
}

struct OpenRequest {
    fs::path path;
    bool recovered = false;  // from an autosave
    double view_size = 0;
    DisplayToggles toggles;
};
struct Opened {
    std::unique_ptr<Drawing> drawing;
    std::string message;
};

/// A recovered drawing has no file of its own until it is saved.
void mark_recovered(Drawing& drawing, const fs::path& from) {
    drawing.model.doc.name = autosave::recovered_name(drawing.name());
    drawing.changes = 1;
    drawing.recovered_from = from;
}

Result<Opened> open_worker(const OpenRequest& request) {
    if (!request.recovered) recent_files::record(request.path);
    const platform::Instant start = platform::now();
    const auto file_time = time_of(request.path);
    Result<outside::Loaded> loaded = outside::load_file(request.path);
    if (!loaded) return Failure{loaded.reason()};
    const platform::Instant read = platform::now();
    auto drawing = std::make_unique<Drawing>(std::move(loaded->document));
    drawing->file_time = file_time;
    if (request.recovered) {
        mark_recovered(*drawing, request.path);
    } else if (outside::format_of(request.path) == outside::Format::Native) {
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
    if (!loaded->notes.empty()) told += " " + loaded->notes;
    return Opened{std::move(drawing), std::move(told)};
}

/// "Plan.quvcad.bak"; of a long name as much as fits.
fs::path backup_of(const fs::path& file) {
    constexpr std::size_t longest = 255;
    constexpr std::string_view extension = ".bak";
    std::string name(start_of(file.filename().string(), longest - extension.size()));
    return file.parent_path() / (name += extension);
}

/// What a save finds in its place.
struct PresentFile {
    bool is_foreign = false;  // another program has replaced the drawing's file
    bool has_foreign_backup = false;
};
PresentFile present_file(const Drawing& drawing, const fs::path& target) {
    if (drawing.path != target) return {};
    const auto time = time_of(target);
    const bool is_foreign = time && drawing.file_time && time != drawing.file_time;
    return {is_foreign, !is_foreign && drawing.backup_is_foreign};
}
/// What stands there now is ours.
void take_file(Drawing& drawing, const fs::path& target, const PresentFile& before) {
    drawing.file_time = time_of(target);
    drawing.backup_is_foreign = before.is_foreign || before.has_foreign_backup;
}

fs::path folder_of(const Drawing& drawing) {
    return drawing.path.value_or(drawing.imported_from).parent_path();
}

void read_into_tab(App& app, const fs::path& path, bool recovered) {
    app.start_page->open = false;
    const std::string name =
        recovered ? autosave::recovered_name(path.stem().string()) : path.filename().string();
    app.say(message("Opening {}...", name));
    const double width =
        std::max(static_cast<double>(app.space().view.canvas.width()), least_width);
    app.jobs.start<Result<Opened>>(
        {.label = message("Opening {}", name), .window = "Opening"},
        [request = OpenRequest{path, recovered, width, app.toggles}] {
            return open_worker(request);
        },
        [](App& app, std::optional<Result<Opened>> result) {
            if (!result) return app.say("Opening the file failed.");
            if (!*result) return app.say(result->reason());
            tabs::open(app, std::move((*result)->drawing));
            app.say((*result)->message);
        });
}

}  // namespace

void ask(App& app, platform::FileQuestion question, FileChooser::Then then,
         FileChooser::Otherwise otherwise) {
    if (question.folder.empty()) question.folder = app.files->last_folder;
    if (question.folder.empty()) question.folder = folder_of(app.drawing());
    FileChooser::Then take = [then = std::move(then)](App& app, const fs::path& file) {
        app.files->last_folder = file.parent_path();
        then(app, file);
    };
    using Answer = Result<platform::FileAnswer>;
    app.jobs.start<Answer>(
        {.label = "Choose a file in the window that has opened.",
         .window = "File dialog",
         .asks_user = true},
        [question] { return platform::ask_for_file(question); },
        [question, take, otherwise](App& app, std::optional<Answer> answer) {
            if (!answer || !*answer) {
                app.dialogs.open(FileChooser(question, take, otherwise));  // our own
            } else if (const platform::FileAnswer& file = **answer) {
                take(app, *file);
            } else if (otherwise) {
                otherwise(app);
            }
        });
}

void write(App& app, Writing job) {
    app.jobs.start<Outcome>({.label = job.label, .window = "File operation"}, std::move(job.write),
                            [label = job.label, target = job.target, then = std::move(job.then),
                             otherwise = std::move(job.otherwise),
                             start = platform::now()](App& app, std::optional<Outcome> outcome) {
                                const bool written = outcome && *outcome;
                                app.say(written ? message("{}: {} in {} s.", label, target.string(),
                                                          seconds(platform::now() - start))
                                        : !outcome
                                            ? "The file worker stopped before completing the write."
                                            : message("{} failed: {}", label, outcome->reason()));
                                if (const auto& next = written ? then : otherwise) next(app);
                            });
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

std::optional<std::size_t> tab_of(const App& app, const fs::path& file) {
    const auto found = std::ranges::find_if(app.drawings, [&](const auto& open) {
        const auto& own = open->path;
        std::error_code ignored;
        return own && (*own == file || fs::equivalent(*own, file, ignored));
    });
    if (found == app.drawings.end()) return {};
    return static_cast<std::size_t>(found - app.drawings.begin());
}

void open(App& app, const fs::path& path) {
    if (app.is_busy()) return;
    const auto tab = tab_of(app, path);
    if (!tab) return read_into_tab(app, path, false);
    // Of two drawings with one file, the last one saved would replace the other.
    tabs::show(app, *tab);
    app.say(message("{} is already open.", path.filename().string()));
}

void open_recovered(App& app, const fs::path& path) { read_into_tab(app, path, true); }

namespace {

void save_to(App& app, const fs::path& target, const std::optional<TabAction>& then) {
    // Under this name the drawing would be read as what it is not.
    if (outside::format_of(target) == outside::Format::Dxf) {
        return app.say("Saving drawing failed: EXPORTDXF writes DXF files.");
    }
    if (tab_of(app, target).value_or(app.current) != app.current) {
        return app.say(
            message("Saving drawing failed: {} is open in another tab.", target.string()));
    }
    const PresentFile present = present_file(app.drawing(), target);
    platform::ReplaceOptions options;
    if (!present.has_foreign_backup) options.backup = backup_of(target);
    sheets::viewport_edit_sync_view(app);
    write(app, {.label = "Saving drawing",
                .target = target,
                .write =
                    [target, options, copy = app.drawing().snapshot()] {
                        const platform::MemoryLimit limit(platform::MemoryLimit::For::Saving);
                        const auto content = [&](const platform::TakePiece& take) {
                            io_json::write_drawing(copy, take);
                        };
                        return platform::replace_file(target, content, options);
                    },
                .then =
                    [target, then, present, changes = app.drawing().changes](App& app) {
                        if (present.is_foreign) {
                            app.say(message(
                                "Another program had changed this file. Its version is now {}.",
                                backup_of(target).string()));
                        }
                        // Nothing can be edited meanwhile, and no other tab be chosen.
                        Drawing& saved = app.drawing();
                        saved.model.doc.name = clean_utf8(target.stem().string());
                        saved.path = target;
                        take_file(saved, target, present);
                        saved.saved_changes = changes;
                        if (saved.changes != changes) return;
                        recovery::discard_autosave(saved);
                        if (then) closing::go_on(app, *then);
                    },
                // When only the last step has failed, the new file stands all the same.
                .otherwise =
                    [target, present, before = time_of(target)](App& app) {
                        Drawing& failed = app.drawing();
                        if (failed.path == target && time_of(target) != before) {
                            take_file(failed, target, present);
                        }
                    }});
}

void export_dxf(App& app, const fs::path& target) {
    if (outside::format_of(target) != outside::Format::Dxf) {
        return app.say("Exporting DXF failed: the name must end in .dxf.");
    }
    write(app, {.label = "Exporting DXF",
                .target = target,
                .write = [target, copy = app.drawing().snapshot()] {
                    const auto content = [&](const platform::TakePiece& take) {
                        io_dxf::write_dxf_r12(copy, take);
                    };
                    return platform::replace_file(target, content);
                }});
}

}  // namespace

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
         .name = on.name() + ".quvcad",
         .refused = {"dxf"}},
        [then](App& app, const fs::path& target) { save_to(app, target, then); });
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
