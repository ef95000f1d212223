/*
 * Brings layouts of another drawing into the open one, in two stages. `choose_template` asks for a
 * file, reads it in a job, and moves the resulting document into a dialog. `insert` later turns
 * the ticked choices into indices and copies those layouts within a single edit through
 * `layout_tabs::change`, which also shows the message that the edit returns.
 */
#include "app/sheets/insert_layouts.h"

#include "app/app.h"
#include "app/drawings/block_editor.h"
#include "app/files/files.h"
#include "app/sheets/layout_tabs.h"
#include "app/sheets/viewport_editing.h"
#include "base/text.h"
#include "commands/layouts/insert_layouts.h"
#include "formats/outside.h"
#include "model/layouts/title_block.h"
#include "platform/files.h"

namespace quv::insert_layouts {
namespace {

Result<Document> read(const std::filesystem::path& file) {
    const auto failed = [&](const std::string& reason) {
        return Failure{message("Could not open {}: {}", file.string(), reason)};
    };
    const Result<std::string> bytes = platform::read_file(file);
    if (!bytes) return failed(bytes.reason());
    Result<outside::Loaded> loaded = outside::load(*bytes, outside::format_of(file));
    if (!loaded) return failed(loaded.reason());
    // A drawing without layouts counts as a failure, so the dialog never opens with an empty list.
    if (loaded->document.layouts.empty()) {
        return Failure{message("{} has no layouts.", file.string())};
    }
    // The document is named after its file without the extension, so "plan.dxf" becomes "plan".
    // The name of a file needn't be valid UTF-8, hence the cleaning.
    loaded->document.name = clean_utf8(file.stem().string());
    return std::move(loaded->document);
}

void open_dialog(App& app, Document from) {
    InsertLayouts dialog{std::move(from), {}};
    // `from` has been moved away, so the layouts are read from the dialog. The choices must keep
    // the order of the layouts, because `insert` uses the index of a choice as the index of its
    // layout.
    for (const Layout& layout : dialog.from.layouts) dialog.choices.push_back({layout.name});
    app.dialogs.open(std::move(dialog));
}

}  // namespace

void choose_template(App& app) {
    if (block_editor::has_to_close_first(app)) return;
    files::ask(
        app, {.title = "Insert Layout(s)", .filters = {{"Drawings", {"quvcad", "dxf", "json"}}}},
        [](App& app, const std::filesystem::path& file) {
            // The job copies the path, since the reference passed to this callback may be gone by
            // the time the file is read.
            app.jobs.start<Result<Document>>(
                {.label = message("Opening {}", file.filename().string()), .window = "Opening"},
                [file] { return read(file); },
                [](App& app, std::optional<Result<Document>> from) {
                    // There are two levels of failure. An empty optional means that the job
                    // delivered no result at all; otherwise, the inner result holds the reason
                    // that `read` gave.
                    if (!from) return app.say(Failure{"Opening the file failed."});
                    if (!*from) return app.say(from->failure());
                    open_dialog(app, std::move(**from));
                });
        });
}

void insert(App& app, const InsertLayouts& chosen) {
    // Indices into `chosen.from.layouts`: if the second of three choices is unticked, this holds 0
    // and 2.
    std::vector<std::size_t> places;
    for (std::size_t i = 0; i < chosen.choices.size(); ++i) {
        if (chosen.choices[i].picked) places.push_back(i);
    }
    sheets::viewport_edit_exit(app);
    layout_tabs::change(app, "Layout from template", [&](EditContext& edit) -> Result<std::string> {
        const auto [layouts, renamed] = commands::insert_layouts(edit, chosen.from, places);
        std::string told =
            message("Added {} layout{} from the template.", layouts, plural(layouts));
        if (renamed > 0) {
            told += message(" {} block{} with a name already used here came in under a new name.",
                            renamed, plural(renamed));
        }
        const Document& drawing = edit.document();
        // Only the last layout of the drawing is checked, so the user gets at most one such hint,
        // however many layouts came in.
        const std::string hidden =
            layout::why_title_block_is_hidden(drawing.layouts.back(), drawing.layers);
        if (!hidden.empty()) told += ' ' + hidden;
        return told;
    });
}

}  // namespace quv::insert_layouts
