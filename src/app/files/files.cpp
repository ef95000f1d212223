#include <algorithm>

#include "app/app.h"
#include "app/files/recent_files.h"
#include "app/interface/notice.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"
#include "formats/dxf/dxf.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/layout.h"
#include "platform/files.h"

// Drawings on disk. Workers own all that they use; the App follows their results.
namespace quv {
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

/// Nobody misses a new drawing in which nothing was done.
bool is_untouched(const Drawing& drawing) {
    const Document& doc = drawing.model.doc;
    return drawing.changes == 0 && drawing.shown == Drawing::Shown::Model && !drawing.path &&
           doc.entities.size() == 0 && doc.blocks.empty();
}

fs::path backup_of(fs::path file) { return file += ".bak"; }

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

fs::path folder_of(const Drawing& drawing) {
    return drawing.path ? drawing.path->parent_path() : fs::path();
}

}  // namespace

void App::ask_for_file(platform::FileQuestion question, FileChooser::Then then) {
    if (question.folder.empty()) question.folder = last_folder;
    FileChooser::Then take = [then = std::move(then)](App& app, const fs::path& file) {
        app.last_folder = file.parent_path();
        then(app, file);
    };
    if (!platform::has_file_dialog()) {
        dialogs.open(FileChooser(std::move(question), std::move(take)));
        return;
    }
    using Answer = std::optional<fs::path>;
    jobs.start<Answer>(
        {.label = "Choose a file in the window that has opened.",
         .window = question.save ? "Save" : "Open",
         .asks_user = true},
        [question] { return platform::ask_for_file(question); },
        [take](App& app, std::optional<Answer> answer) {
            if (answer && *answer) take(app, **answer);
        });
}

void App::open_dialog() {
    ask_for_file({.title = "Open",
                  .filters = {{"Drawings", {"quvcad", "dxf", "json"}}, {"All files", {"*"}}},
                  .folder = folder_of(drawing())},
                 [](App& app, const fs::path& file) { app.open_drawing(file); });
}

void App::import_dxf_dialog() {
    ask_for_file({.title = "Import DXF",
                  .filters = {{"DXF", {"dxf"}}, {"All files", {"*"}}},
                  .folder = folder_of(drawing())},
                 [](App& app, const fs::path& file) { app.open_drawing(file); });
}

std::optional<std::size_t> App::tab_of(const fs::path& file) const {
    const auto found = std::ranges::find_if(drawings, [&](const auto& open) {
        const auto& own = open->path;
        std::error_code ignored;
        return own && (*own == file || fs::equivalent(*own, file, ignored));
    });
    if (found == drawings.end()) return {};
    return static_cast<std::size_t>(found - drawings.begin());
}

void App::open_drawing(const fs::path& path) {
    if (is_busy()) return;
    const auto open = tab_of(path);
    if (!open) return start_opening(path, false);
    // Of two drawings with one file, the last one saved would replace the other.
    switch_to_tab(*open);
    say(message("{} is already open.", path.filename().string()));
}

void App::start_opening(const fs::path& path, bool recovered) {
    const std::string name =
        recovered ? autosave::recovered_name(path.stem().string()) : path.filename().string();
    say(message("Opening {}...", name));
    const double width = std::max(static_cast<double>(space().view.canvas.width()), least_width);
    jobs.start<Result<Opened>>(
        {.label = message("Opening {}", name), .window = "Opening"},
        [request = OpenRequest{path, recovered, width, toggles}] { return open_worker(request); },
        [](App& app, std::optional<Result<Opened>> result) {
            if (!result) return app.say("Opening the file failed.");
            if (!*result) return app.say(result->reason());
            app.install_drawing(std::move((*result)->drawing));
            app.say((*result)->message);
        });
}

void App::install_drawing(std::unique_ptr<Drawing> opened) {
    if (is_untouched(drawing())) {
        cancel_command();
        const View before = space().view;
        drawings[current] = std::move(opened);
        show(current, before);
    } else {
        add_tab(std::move(opened));
    }
    space().view.zoom_box(space().scene.extents());
}

void App::start_file_job(FileJob job) {
    jobs.start<Outcome>(
        {.label = job.label, .window = "File operation"}, std::move(job.write),
        [label = job.label, target = job.target, then = std::move(job.then),
         start = platform::now()](App& app, std::optional<Outcome> outcome) {
            if (!outcome) return app.say("The file worker stopped before completing the write.");
            if (!*outcome) return app.say(message("{} failed: {}", label, outcome->reason()));
            app.say(message("{}: {} in {} s.", label, target.string(),
                            seconds(platform::now() - start)));
            if (then) then(app);
        });
}

void App::save_drawing_as(bool save_as, std::optional<TabAction> then) {
    const Drawing& on = drawing();
    if (!save_as && on.path) return save_to(*on.path, then);
    ask_for_file({.save = true,
                  .title = "Save",
                  .filters = {{"quvCAD drawing", {"quvcad"}}},
                  .folder = folder_of(on),
                  .name = on.name() + ".quvcad"},
                 [then](App& app, const fs::path& target) { app.save_to(target, then); });
}

void App::save_to(const fs::path& target, const std::optional<TabAction>& then) {
    // Under this name the drawing would be read as what it is not.
    if (outside::format_of(target) == outside::Format::Dxf) {
        return say("Saving drawing failed: EXPORTDXF writes DXF files.");
    }
    if (tab_of(target).value_or(current) != current) {
        return say(message("Saving drawing failed: {} is open in another tab.", target.string()));
    }
    const PresentFile present = present_file(drawing(), target);
    platform::ReplaceOptions options;
    if (!present.has_foreign_backup) options.backup = backup_of(target);
    start_file_job(
        {.label = "Saving drawing",
         .target = target,
         .write =
             [target, options, copy = drawing().snapshot()] {
                 return platform::replace_file(target, io_json::write_drawing(copy), options);
             },
         .then =
             [target, then, present, changes = drawing().changes](App& app) {
                 if (present.is_foreign) {
                     app.say(
                         message("Another program had changed this file. Its version is now {}.",
                                 backup_of(target).string()));
                 }
                 // Nothing can be edited meanwhile, and no other tab be chosen.
                 Drawing& saved = app.drawing();
                 saved.model.doc.name = clean_utf8(target.stem().string());
                 saved.path = target;
                 saved.file_time = time_of(target);
                 saved.backup_is_foreign = present.is_foreign || present.has_foreign_backup;
                 saved.saved_changes = changes;
                 if (saved.changes != changes) return;
                 app.discard_autosave(saved);
                 if (then) app.run_tab_action(*then);
             }});
}

void App::export_dxf(const fs::path& target) {
    if (outside::format_of(target) != outside::Format::Dxf) {
        return say("Exporting DXF failed: the name must end in .dxf.");
    }
    start_file_job({.label = "Exporting DXF",
                    .target = target,
                    .write = [target, copy = drawing().snapshot()] {
                        return platform::replace_file(target, io_dxf::write_dxf_r12(copy));
                    }});
}

void App::export_dxf_dialog() {
    const auto choose_target = [](App& app) {
        const Drawing& on = app.drawing();
        app.ask_for_file({.save = true,
                          .title = "Export DXF",
                          .filters = {{"DXF", {"dxf"}}},
                          .folder = folder_of(on),
                          .name = on.name() + ".dxf"},
                         [](App& app, const fs::path& target) { app.export_dxf(target); });
    };
    const auto notice = io_dxf::export_loss_notice(drawing().snapshot());
    if (!notice) return choose_target(*this);
    dialogs.open(Notice{"DXF compatibility", *notice, choose_target});
}

}  // namespace quv
