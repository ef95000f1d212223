/*
 * Passes the work through three steps: the file dialog's answer starts a job, the job reads the
 * chosen file and compares it with a snapshot of the current drawing, and `tell` logs the result.
 */
#include "app/files/check_standards.h"

#include "app/app.h"
#include "app/files/files.h"
#include "app/interface/interface_options.h"
#include "base/text.h"
#include "formats/outside.h"
#include "model/upkeep/standards.h"
#include "platform/files.h"

namespace quv {
namespace {

using Deviations = Result<std::vector<std::string>>;

Deviations compare(const Document& drawing, const std::filesystem::path& file) {
    const Result<std::string> bytes = platform::read_file(file);
    if (!bytes) return Failure{bytes.reason()};
    // The format is fixed here, so the file's extension plays no part.
    const Result<outside::Loaded> standard = outside::load(*bytes, outside::Format::Native);
    if (!standard) return Failure{standard.reason()};
    return manage::deviations(drawing, standard->document);
}

void tell(App& app, std::optional<Deviations> found) {
    // `found` is empty if the job gave no result. If `compare` failed, `found` holds a failure,
    // and only then is there a reason to show.
    if (!found || !*found) {
        return app.say(
            Failure{message("Could not read the standard. {}", found ? found->reason() : "")});
    }
    // An empty list is a success, too: the log then gets only the line with the count 0.
    const std::size_t count = (*found)->size();
    for (std::string& line : **found) app.say(std::move(line));
    app.say(message("{} layer and style discrepancies found.", count));
    app.interface->log_shown = true;
}

}  // namespace

void check_standards(App& app) {
    files::ask(
        app, {.title = "Select standards drawing", .filters = {{"quvCAD", {"quvcad"}}}},
        [](App& app, const std::filesystem::path& file) {
            // The snapshot is taken before the job starts, so the job never touches `app`.
            app.jobs.start<Deviations>(
                {.label = "Checking standards"},
                [file, drawing = app.drawing().snapshot()] { return compare(drawing, file); },
                tell);
        });
}

}  // namespace quv
