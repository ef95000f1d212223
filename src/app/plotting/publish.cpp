/*
 * Publishes several layouts as the pages of one PDF file. `open_dialog` settles which layouts are
 * meant and prepares them, then opens the dialog or, if a folder for plots is set, writes at once.
 * `write` takes a snapshot of the drawing, and the pages and the PDF are made from it on a worker
 * thread.
 */
#include "app/plotting/publish.h"

#include <algorithm>

#include "app/app.h"
#include "app/drawings/block_editor.h"
#include "app/files/attached_drawings.h"
#include "app/plotting/output_file.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/text.h"
#include "formats/output/sheet.h"
#include "model/layouts/layout.h"
#include "platform/process.h"

namespace quv::publish {
namespace {

/// Returns the layouts to publish, in the order of their tabs. If none are picked, returns the
/// current layout. If the user is in model space, where no layout is current, returns all layouts.
std::vector<LayoutNumber> sheets_to_publish(const Drawing& drawing,
                                            const std::vector<LayoutNumber>& picked) {
    const Layout* current = drawing.current_layout();
    std::vector<LayoutNumber> sheets;
    for (const Layout& layout : drawing.model.doc.layouts) {
        const bool is_picked = std::ranges::find(picked, layout.number) != picked.end();
        // Going through the tabs, not through `picked`, gives the order and drops duplicates and
        // unknown numbers: with tabs 2, 3, 5 and picked 5, 2, 2, the result is 2, 5. The current
        // layout is recognized by its address, so the loop must not copy the layouts.
        if (picked.empty() ? !current || current == &layout : is_picked)
            sheets.push_back(layout.number);
    }
    return sheets;
}

/// Returns a message with the names of the published layouts; empty if all layouts are published.
std::string names_of_some(const std::vector<LayoutNumber>& sheets,
                          const std::vector<Layout>& layouts) {
    if (sheets.size() == layouts.size()) return {};
    std::vector<std::string> names;
    // Each number must belong to one of `layouts`. Two sheets of five give "2 of 5 layouts: A, B."
    for (const LayoutNumber sheet : sheets)
        names.push_back(layout::find_by_number(layouts, sheet)->name);
    return message("{} of {} layouts: {}.", sheets.size(), layouts.size(), join(names, ", "));
}

}  // namespace

void open_dialog(App& app, const std::vector<LayoutNumber>& picked) {
    if (block_editor::has_to_close_first(app)) return;
    sheets::viewport_edit_exit(app);
    PublishDialog dialog{sheets_to_publish(app.drawing(), picked)};
    // Happens if the drawing has no layouts, or if no picked number belongs to one.
    if (dialog.sheets.empty()) {
        return app.say(Failure{"There are no layouts to publish. LAYOUT New makes one."});
    }
    sheets::fit_views(app, dialog.sheets);
    attached::tell_changed(app);
    plot::tell_hidden(app, dialog.sheets);
    // An empty variable counts like an unset one. Otherwise no dialog opens, and the layouts are
    // written with the defaults of `PublishDialog`: `lw_mul` 1 and `mono` off.
    if (platform::environment("QUVCAD_PLOT_DIR").value_or("").empty()) {
        app.dialogs.open(std::move(dialog));
    } else {
        write(app, dialog);
    }
}

void write(App& app, const PublishDialog& publishing) {
    const Document document = app.drawing().snapshot();
    // Computed once, so that the pages and the PDF are made with the same options.
    const PlotOptions options = output::plot_options(document, publishing.lw_mul, publishing.mono);
    // The callbacks own copies of the document, the options and the list of sheets, because they
    // may run after `publishing` is gone.
    plot::choose_file(
        app, {"Save layouts", {"PDF", {"pdf"}}, document.name, document.name + "-publish"},
        [=, sheets = publishing.sheets](App& app, const std::filesystem::path& target) {
            plot::write(app, target,
                        {message("Publishing {} layouts", sheets.size()),
                         [=] { return output::layouts_plot_content(document, sheets, options); },
                         [=](const auto& pages) { return output::write_pdf(pages, options); },
                         names_of_some(sheets, document.layouts)});
        });
}

}  // namespace quv::publish
