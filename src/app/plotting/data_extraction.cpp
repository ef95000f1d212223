/*
 * Writes the properties of the current drawing's objects to a CSV file. `extract_data` only asks
 * for the target, and `write_list` then checks the chosen path and starts the job that writes the
 * list.
 */
#include "app/plotting/data_extraction.h"

#include "app/app.h"
#include "app/files/files.h"
#include "base/text.h"
#include "formats/csv/object_list.h"
#include "platform/files.h"

namespace quv {
namespace {

void write_list(App& app, const std::filesystem::path& target) {
    // "LIST.CSV" passes, while "list.txt" is refused before a job starts.
    if (!equal_ignoring_case(target.extension().string(), ".csv")) {
        return app.say(Failure{"Choose a .csv file for data extraction."});
    }
    // The snapshot is taken when the job is created, so the list shows the drawing as it was at
    // that moment.
    app.jobs.start<Outcome>(
        {.label = "Extracting data", .grace = 60},
        [target, document = app.drawing().snapshot()] {
            return platform::replace_file(target, csv::object_list(document));
        },
        [target](App& app, std::optional<Outcome> written) {
            if (written && *written) {
                return app.say(message("Saved object properties to {}.", target.string()));
            }
            app.say(
                Failure{message("Data extraction failed. {}", written ? written->reason() : "")});
        });
}

}  // namespace

void extract_data(App& app) {
    files::ask(app,
               {.save = true,
                .title = "Data extraction",
                .filters = {{"CSV", {"csv"}}},
                .name = app.drawing().name() + ".csv",
                .refused = {"*"}},
               write_list);
}

}  // namespace quv
