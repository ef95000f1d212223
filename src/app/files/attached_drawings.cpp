#include "app/files/attached_drawings.h"

#include <algorithm>

#include "app/app.h"
#include "app/files/files.h"
#include "base/name_list.h"
#include "base/text.h"
#include "commands/links/attached_files.h"

namespace quv::attached {

void tell_changed(App& app) {
    const Drawing& drawing = app.drawing();
    std::vector<NotedFile> files = noted_files(drawing.model.doc.blocks, drawing.path);
    const std::string label = message("Looking at what {} attaches", drawing.name());
    if (files.empty() || app.jobs.running(label)) return;
    using Names = std::vector<std::string>;
    app.jobs.start<Names>(
        {.label = label, .grace = 0},
        [files = std::move(files)] {
            Names changed;
            for (const NotedFile& file : files) {
                if (file.has_changed()) changed.push_back(file.name);
            }
            return changed;
        },
        [](App& app, std::optional<Names> changed) {
            if (!changed || changed->empty()) return;
            const bool is_one = changed->size() == 1;
            app.say(message("{} attached drawing{} changed: {} XREF Reload brings {}.",
                            changed->size(), is_one ? " has" : "s have", list_at_end(*changed),
                            is_one ? "it" : "them"));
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
