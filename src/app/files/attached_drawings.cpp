/*
 * Compares the files of attached drawings and linked tables with the disk and tells the user what
 * has changed or is missing. `tell_changed` gathers the lists from the document, a job checks them
 * with `news_of`, and its follow-up speaks and passes the nested files to `tell_older_plans`,
 * which starts a second job. `tell_unsaved` works apart from these and compares a file just read
 * with the drawings open in other tabs. The jobs get their own copies of the lists and leave all
 * messages to the follow-ups, which have the App.
 */
#include "app/files/attached_drawings.h"

#include <algorithm>

#include "app/app.h"
#include "app/files/files.h"
#include "base/name_list.h"
#include "base/text.h"
#include "commands/links/attached_files.h"

namespace quv::attached {

namespace {

using Files = std::vector<NotedFile>;

struct News {
    Files changed, gone;
};
struct LinkedNews {
    News drawings, tables;
};

// Asks for the state of each file on disk. A file that is neither changed nor gone gets into
// neither list, so two empty lists mean that there is nothing to tell.
News news_of(const Files& files) {
    News news;
    FilesNow now;
    for (const NotedFile& file : files) {
        const FilesNow::State state = now(file);
        if (state == FilesNow::State::Changed) news.changed.push_back(file);
        if (state == FilesNow::State::Gone) news.gone.push_back(file);
    }
    return news;
}

/// Tells the user about some files. The message `one` is for a single file, and `several` for more.
void say_of(App& app, const Files& files, std::string_view one, std::string_view several) {
    if (files.empty()) return;
    std::vector<std::string> names;
    for (const NotedFile& file : files) {
        // A name is listed once, but the number in the message counts files. Two files named
        // plan.dxf from different folders give the number 2 and one name.
        if (std::ranges::find(names, file.name) == names.end()) names.push_back(file.name);
    }
    const std::string list = list_at_end(names);
    app.say(files.size() == 1 ? message(one, list) : message(several, files.size(), list));
}

/// Tells the user which attached drawings contain outdated copies of other drawings. Example:
/// drawing A is attached here, and drawing B is attached to A. Then A contains a copy of B, which
/// is outdated if the file of B has changed since. `plans` has the files of all drawings such as B.
void tell_older_plans(App& app, std::uint64_t drawing, Files plans) {
    const std::string label = message("Looking at what the drawings in drawing {} attach", drawing);
    // The label contains the serial number of the drawing. A second check of the same drawing is
    // skipped while the first one runs, but other drawings can be checked at the same time.
    if (plans.empty() || app.jobs.running(label)) return;
    app.jobs.start<Files>(
        {.label = label, .grace = 0},
        [plans = std::move(plans)] {
            // Only changed files count here. Nested files that are gone are passed over without a
            // message.
            Files older = news_of(plans).changed;
            // `std::unique` removes only neighbours that are equal, so the names must be sorted
            // first: B, A, B becomes A, B, B and then A, B. Afterwards the number in the message
            // equals the number of names.
            std::ranges::sort(older, {}, &NotedFile::name);
            const auto same_name = [](const NotedFile& a, const NotedFile& b) {
                return a.name == b.name;
            };
            older.erase(std::unique(older.begin(), older.end(), same_name), older.end());
            return older;
        },
        [](App& app, std::optional<Files> older) {
            if (!older) return;
            say_of(app, *older,
                   "1 attached drawing contains an outdated reference: {} Open it, use XREF Reload "
                   "and save it. Then use XREF Reload here.",
                   "{} attached drawings contain outdated references: {} Open them, use XREF "
                   "Reload and save them. Then use XREF Reload here.");
        });
}

}  // namespace

void tell_changed(App& app) {
    const Drawing& drawing = app.drawing();
    const Document& document = drawing.model.doc;
    // The lists are made before the job starts, since the worker must not read a document that the
    // user can edit.
    Files drawings = attached_drawings(document, drawing.path), tables = linked_tables(document);
    const std::string label = message("Looking at what drawing {} attaches", drawing.serial);
    if ((drawings.empty() && tables.empty()) || app.jobs.running(label)) return;
    app.jobs.start<LinkedNews>(
        {.label = label, .grace = 0},
        [drawings = std::move(drawings), tables = std::move(tables)] {
            return LinkedNews{news_of(drawings), news_of(tables)};
        },
        // An attached drawing may have attached drawings of its own. Their files may be on a
        // network disk that doesn't answer. So they are checked last, by a separate job.
        [serial = drawing.serial, plans = nested_attached_drawings(document, drawing.path)](
            App& app, std::optional<LinkedNews> news) {
            if (!news) return;
            const auto& [drawings, tables] = *news;
            say_of(app, drawings.changed,
                   "1 attached drawing has changed: {} Use XREF Reload to update it.",
                   "{} attached drawings have changed: {} Use XREF Reload to update them.");
            say_of(
                app, drawings.gone,
                "The file of 1 attached drawing is missing: {} Use XREF ChangePath to locate it.",
                "The files of {} attached drawings are missing: {} Use XREF ChangePath to locate "
                "them.");
            say_of(app, tables.changed,
                   "The CSV file of 1 linked table has changed: {} Use DATALINK Update to update "
                   "the table.",
                   "The CSV files of {} linked tables have changed: {} Use DATALINK Update to "
                   "update the tables.");
            say_of(app, tables.gone,
                   "The CSV file of 1 linked table is missing: {} Use DATALINK Update to choose it "
                   "again.",
                   "The CSV files of {} linked tables are missing: {} Use DATALINK Update to "
                   "choose them again.");
            // The captured list is const in this function, so a copy is shortened.
            Files rest = plans;
            // Leaves out entries whose name was just told as changed or missing. If A has changed,
            // the user is already asked to reload it and doesn't get a second message about what A
            // contains.
            std::erase_if(rest, [&](const NotedFile& plan) {
                const auto is_told = [&](const Files& files) {
                    return std::ranges::find(files, plan.name, &NotedFile::name) != files.end();
                };
                return is_told(drawings.changed) || is_told(drawings.gone);
            });
            tell_older_plans(app, serial, std::move(rest));
        });
}

void tell_unsaved(App& app, const std::filesystem::path& read) {
    std::vector<files::FileInUse> unsaved = files::files_in_use(app);
    // Keeps only files of other drawings with unsaved changes. Each serial number from
    // `files_in_use` must belong to an open drawing, because `open` is dereferenced to ask for its
    // changes.
    std::erase_if(unsaved, [&](const files::FileInUse& file) {
        const auto open = std::ranges::find(app.drawings, file.drawing, &Drawing::serial);
        return file.drawing == app.drawing().serial || !(*open)->has_unsaved_changes();
    });
    if (unsaved.empty()) return;
    // The search for the file among the remaining ones runs in a job, with copies of the path and
    // the list.
    app.jobs.start<bool>(
        {.label = "Looking for unsaved changes", .grace = 0},
        [read, unsaved] { return files::drawing_with_file(read, unsaved).has_value(); },
        [read](App& app, std::optional<bool> is_unsaved) {
            // A job that ended without a result counts as no, so the user hears nothing.
            if (!is_unsaved.value_or(false)) return;
            app.say(
                message("{} has unsaved changes in another tab. The last saved version was used.",
                        read.filename().string()));
        });
}

}  // namespace quv::attached
