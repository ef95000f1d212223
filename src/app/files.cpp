/*
 * Opens, saves, creates and switches drawings, and adds test objects. File dialogs, reading and
 * writing run as jobs, each with a function that does the work on copies and one that brings the
 * result back to the App. Opening passes from the dialog through `open_drawing` and `open_worker`
 * to `install_drawing`, and saving from the choice of a name to `save_drawing_to` and
 * `save_worker`. A save remembers the serial number and change count of its drawing, because
 * another drawing may be current or new edits may exist when the job ends.
 */
#include <algorithm>

#include "app/app.h"
#include "app/test_drawing.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"
#include "formats/native.h"
#include "formats/outside.h"
#include "model/layout.h"
#include "platform/clock.h"
#include "platform/file_dialog.h"
#include "platform/files.h"

// Drawings on disk. Workers own all that they use; the App follows their results.
namespace quv {
namespace {

namespace fs = std::filesystem;

constexpr double least_width = 400;  // of a canvas, for the resolution of a scene

std::string seconds(platform::Seconds time) { return format_fixed_decimals(time.count(), 2); }

// A canvas 1200 wide gives 1200, but one that is still 0 wide gives 400, so a scene is never built
// for a width of zero.
double width_for_scene(const App& app) {
    return std::max(static_cast<double>(app.drawing().view.canvas.width()), least_width);
}

// What the worker hands back. The message is made there, where the times are known, but is said
// only after the drawing is installed.
struct Opened {
    std::unique_ptr<Drawing> drawing;
    std::string message;
};

// Runs inside the job, so it gets the width and the toggles as values instead of the App. The
// scene is built here as well, which leaves only quick steps for `install_drawing`. If loading
// fails, the reason is returned before a drawing is made.
Result<Opened> open_worker(const fs::path& path, double view_size, DisplayToggles toggles) {
    const platform::Instant start = platform::now();
    Result<outside::Loaded> loaded = outside::load_file(path);
    if (!loaded) return Failure{loaded.reason()};
    const platform::Instant read = platform::now();
    auto drawing = std::make_unique<Drawing>();
    drawing->doc = std::move(loaded->document);
    drawing->scene.rebuild(drawing->doc, {.view_size = view_size}, toggles);
    const platform::Instant end = platform::now();
    std::string told = message("Opened {} objects in {} s (read {} s, prepared {} s).",
                               fmt_thousands(drawing->doc.entities.live_count()),
                               seconds(end - start), seconds(read - start), seconds(end - read));
    if (!loaded->notes.empty()) told += " " + loaded->notes;
    return Opened{std::move(drawing), std::move(told)};
}

bool is_untouched(const Drawing& drawing) {
    return !drawing.doc.modified && !drawing.doc.path && drawing.doc.entities.size() == 0;
}

Outcome save_worker(const Document& document, const fs::path& target) {
    fs::path backup = target;
    // `+=` adds to the file name without a separator: plan.quvcad gets the backup plan.quvcad.bak
    // beside it.
    backup += ".bak";
    return platform::replace_file(target, io_json::write_drawing(document), {.backup = backup});
}

}  // namespace

void App::open_dialog() {
    const platform::FileQuestion question{
        .title = "Open",
        .filters = {{"Drawings", {"quvcad", "dxf", "json"}}, {"All files", {"*"}}}};
    using Answer = std::optional<fs::path>;
    // The answer is an optional in an optional. The outer one is empty if the job gave no result,
    // the inner one if the dialog gave no path. Either way nothing is opened.
    jobs.start<Answer>(
        "Choosing a drawing", [question] { return platform::ask_for_file(question); },
        [](App& app, std::optional<Answer> answer) {
            if (answer && *answer) app.open_drawing(**answer);
        });
}

void App::open_drawing(const fs::path& path) {
    say(message("Opening {}...", path.filename().string()));
    // The width and the toggles are read when the job is started, so the worker doesn't touch the
    // App while it runs.
    jobs.start<Result<Opened>>(
        "Opening drawing",
        [path, size = width_for_scene(*this), shown = toggles] {
            return open_worker(path, size, shown);
        },
        [](App& app, std::optional<Result<Opened>> result) {
            if (!result) return app.say("Opening the file failed.");
            if (!*result) return app.say(result->reason());
            app.install_drawing(std::move((*result)->drawing));
            app.say((*result)->message);
        });
}

void App::install_drawing(std::unique_ptr<Drawing> opened) {
    cancel_command();
    // The canvas has to be taken over first, since the zoom fits the drawing into it. `drawing()`
    // is still the previous drawing here.
    opened->view.canvas = drawing().view.canvas;
    opened->view.zoom_box(opened->scene.extents());
    if (is_untouched(drawing())) {
        // The opened drawing takes the same slot, so `current` stays right. The untouched drawing
        // is destroyed by the assignment.
        drawings[current] = std::move(opened);
    } else {
        drawings.push_back(std::move(opened));
        current = drawings.size() - 1;
    }
}

void App::save_drawing(bool ask_for_name) {
    const Document& doc = drawing().doc;
    if (!ask_for_name && doc.path) return save_drawing_to(*doc.path);
    const platform::FileQuestion question{.save = true,
                                          .title = "Save",
                                          .filters = {{"quvCAD drawing", {"quvcad"}}},
                                          .folder = doc.path ? doc.path->parent_path() : fs::path(),
                                          .name = doc.name + ".quvcad"};
    using Answer = std::optional<fs::path>;
    jobs.start<Answer>(
        "Choosing a name", [question] { return platform::ask_for_file(question); },
        [serial = doc.serial](App& app, std::optional<Answer> answer) {
            // `save_drawing_to` writes whichever drawing is current. If another one became current
            // while the dialog was open, the chosen name is dropped, or the wrong drawing would be
            // written to it.
            if (answer && *answer && app.drawing().doc.serial == serial)
                app.save_drawing_to(**answer);
        });
}

void App::save_drawing_to(const fs::path& target) {
    const Drawing& saved = drawing();
    // The worker writes a copy of the document made at this moment, so edits during the save can't
    // mix into the file. The change count is noted at the same time and belongs to exactly that
    // copy.
    jobs.start<Outcome>(
        "Saving drawing", [target, copy = saved.doc] { return save_worker(copy, target); },
        [target, serial = saved.doc.serial, changes = saved.changes, start = platform::now()](
            App& app, std::optional<Outcome> outcome) {
            if (!outcome) return app.say("The file worker stopped before completing the write.");
            if (!*outcome) return app.say(message("Saving drawing failed: {}", outcome->reason()));
            app.say(message("Saving drawing: {} in {} s.", target.string(),
                            seconds(platform::now() - start)));
            // The drawing is looked up again by its serial number, because its index may have
            // changed or it may be gone. In that case the file is written, but there is no name or
            // path to update.
            const auto found = std::ranges::find(
                app.drawings, serial, [](const auto& drawing) { return drawing->doc.serial; });
            if (found == app.drawings.end()) return;
            Document& doc = (*found)->doc;
            doc.name = target.stem().string();
            doc.path = target;
            // If the count was 7 at the start and is 8 now, the last edit isn't in the file, and
            // the document stays modified.
            if ((*found)->changes == changes) doc.modified = false;
        });
}

void App::new_drawing() {
    cancel_command();
    auto made = std::make_unique<Drawing>();
    // The name that a fresh document has is tried first, then Drawing2, Drawing3 and so on until
    // no open drawing has it.
    for (int n = 2; std::ranges::any_of(
             drawings, [&](const auto& other) { return other->doc.name == made->doc.name; });
         ++n) {
        made->doc.name = message("Drawing{}", n);
    }
    layout::default_layouts(made->doc);
    made->scene.rebuild(made->doc, {.fixed_tolerance = 0.1}, toggles);
    made->view.canvas = drawing().view.canvas;
    drawings.push_back(std::move(made));
    current = drawings.size() - 1;
}

void App::switch_to_drawing(std::size_t index) {
    // Choosing the current drawing or an index out of range changes nothing, and a running command
    // goes on.
    if (index == current || index >= drawings.size()) return;
    cancel_command();
    // Each drawing has its own view, so the canvas has to be handed on before `current` changes.
    drawings[index]->view.canvas = drawing().view.canvas;
    current = index;
}

void App::add_test_objects(std::uint64_t count) {
    const platform::Instant start = platform::now();
    const std::uint64_t side = stress::grid_side(count);
    const std::uint32_t layer = drawing().doc.current_layer;
    std::vector<Entity> made(count);
    tasks::for_each_index(
        count, [&](std::size_t i) { made[i] = stress::test_entity(i, side, layer); }, 4096);
    // The objects are complete before the edit begins. The first time therefore covers only their
    // making, and the second one the edit, the new selection and the zoom.
    const platform::Instant generated = platform::now();
    edit("STRESS", [&](EditContext& edit) {
        for (Entity& entity : made) edit.add_entity(std::move(entity));
    });
    set_selection({});
    Drawing& on = drawing();
    on.view.zoom_box(on.scene.extents());
    say(
        message("Stress test: added {} objects ({} total) in {} s, prepared for the GPU in {} s "
                "({} chunks).",
                fmt_thousands(count), fmt_thousands(on.doc.entities.live_count()),
                seconds(generated - start), seconds(platform::now() - generated),
                on.scene.chunks().size()));
}

}  // namespace quv
