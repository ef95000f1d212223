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

struct LinkedFiles {
    Files drawings, tables;
};

/// `what` is one of them, `reload` the command that reads them anew.
void say_changed(App& app, const Files& changed, std::string_view what, std::string_view reload) {
    if (changed.empty()) return;
    std::vector<std::string> names;
    for (const NotedFile& file : changed) {
        if (std::ranges::find(names, file.name) == names.end()) names.push_back(file.name);
    }
    const bool is_one = changed.size() == 1;
    app.say(message("{} {}{} changed: {} {} brings {}.", changed.size(), what,
                    is_one ? " has" : "s have", list_at_end(names), reload,
                    is_one ? "it" : "them"));
}

}  // namespace

void tell_changed(App& app) {
    const Drawing& drawing = app.drawing();
    LinkedFiles files{attached_drawings(drawing.model.doc.blocks, drawing.path),
                      linked_tables(drawing.model.doc)};
    const std::string label = message("Looking at what {} attaches", drawing.name());
    if ((files.drawings.empty() && files.tables.empty()) || app.jobs.running(label)) return;
    app.jobs.start<LinkedFiles>(
        {.label = label, .grace = 0},
        [files = std::move(files)] {
            LinkedFiles changed = files;
            const auto is_as_before = [](const NotedFile& file) { return !file.has_changed(); };
            std::erase_if(changed.drawings, is_as_before);
            std::erase_if(changed.tables, is_as_before);
            return changed;
        },
        [](App& app, std::optional<LinkedFiles> changed) {
            if (!changed) return;
            say_changed(app, changed->drawings, "attached drawing", "XREF Reload");
            say_changed(app, changed->tables, "linked table", "DATALINK Update");
        });
}

void tell_unsaved(App& app, const std::filesystem::path& read) {
    std::vector<files::FileInUse> unsaved = files::files_in_use(app);
    std::erase_if(unsaved, [&](const files::FileInUse& file) {
        const auto open = std::ranges::find(app.drawings, file.drawing, &Drawing::serial);
        return file.drawing == app.drawing().serial || !(*open)->has_unsaved_changes();
    });
    if (unsaved.empty()) return;
    app.jobs.start<bool>(
        {.label = "Looking for unsaved changes", .grace = 0},
        [read, unsaved] { return files::user_of(read, unsaved).has_value(); },
        [read](App& app, std::optional<bool> is_unsaved) {
            if (!is_unsaved.value_or(false)) return;
            app.say(message("{} has unsaved changes in another tab. Its saved state came.",
                            read.filename().string()));
        });
}

}  // namespace quv::attached
