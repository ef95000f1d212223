/*
 * Plots a single page of the current drawing: the shown layout, or the model if no layout is
 * shown. The dialog collects the settings, and `write` freezes them together with a snapshot of
 * the drawing. After a file is chosen, a worker thread makes the page from this copy and then
 * turns it into SVG, PNG or PDF. To pick a window, the dialog closes while a command runs, and
 * opens again with the same settings.
 */
#include "app/plotting/plot.h"

#include "app/app.h"
#include "app/files/attached_drawings.h"
#include "app/input/command_line.h"
#include "app/plotting/output_file.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "formats/output/sheet.h"

namespace quv::plot {
namespace {

platform::FileFilter kind_of(PlotFormat format) {
    switch (format) {
        case PlotFormat::Svg:
            return {"SVG image", {"svg"}};
        case PlotFormat::Png:
            return {"PNG image", {"png"}};
        case PlotFormat::Pdf:
            break;
    }
    return {"PDF", {"pdf"}};
}

/// A copy of everything that a plot needs. It can be used on any thread.
struct Plot {
    Document document;
    PlotSet settings;
    BBox area;
    // Index in `document.layouts`, not a `LayoutNumber`; empty if the model is plotted.
    std::optional<std::size_t> layout;

    Result<std::vector<PlotPage>> pages() const {
        const Layout* sheet = layout ? &document.layouts[*layout] : nullptr;
        auto page = output::plot_page_for_settings(document, settings, area, sheet);
        if (!page) return Failure{page.reason()};
        return std::vector{std::move(*page)};
    }
    Result<std::string> bytes(const std::vector<PlotPage>& pages) const {
        const PlotOptions options = output::plot_options(document, settings.lw_mul, settings.mono);
        switch (settings.fmt) {
            case PlotFormat::Svg:
                // `pages` gives exactly one page or a failure, so there is a first page here.
                return output::write_svg(pages.front(), options);
            case PlotFormat::Png:
                return output::write_png(pages.front(), options, settings.dpi);
            case PlotFormat::Pdf:
                break;
        }
        return output::write_pdf(pages, options);
    }
};

}  // namespace

void open_dialog(App& app, PlotFormat format) {
    sheets::viewport_edit_exit(app);
    const Layout* sheet = app.drawing().current_layout();
    if (sheet) sheets::fit_views(app, {&sheet->number, 1});
    const auto last = app.drawing().plotted.find(format);
    // Only plots of the model leave settings in `plotted`, one set for each format. A layout
    // always starts with its own initial settings, and so does the first model plot in a format.
    const bool begins_anew = sheet || last == app.drawing().plotted.end();
    app.dialogs.open(PlotDialog{begins_anew ? PlotSet::initial(format, sheet) : last->second});
    attached::tell_changed(app);
    tell_hidden(app, sheet ? std::vector{sheet->number} : std::vector<LayoutNumber>());
}

void open_preview(App& app) {
    open_dialog(app, PlotFormat::Pdf);
    // Relies on `open_dialog` having opened a `PlotDialog` in each case.
    app.dialogs.find<PlotDialog>()->only_preview = true;
}

BBox area(const App& app, const PlotSet& settings) {
    const Drawing& drawing = app.drawing();
    const bool in_model = drawing.shown == Drawing::Shown::Model;
    // A window counts only once a rectangle has been picked, and the display only in the model.
    // All other cases end at the extents of the model, even while a layout is shown.
    if (settings.area == PlotArea::Window && settings.window) return *settings.window;
    if (settings.area == PlotArea::Display && in_model) return drawing.model.view.visible();
    return drawing.model.scene.plotted_extents(drawing.model.doc);
}

void write(App& app, const PlotSet& settings) {
    Drawing& drawing = app.drawing();
    // The snapshot is taken before the user is asked for a file, so later edits don't get into the
    // plot. The pointer is shared because the callbacks are copied, and each copy would otherwise
    // carry a whole document.
    const auto plot = std::make_shared<const Plot>(
        Plot{drawing.snapshot(), settings, area(app, settings), drawing.shown_layout()});
    std::string name = drawing.name();
    if (plot->layout) {
        name += "-" + plot->document.layouts[*plot->layout].name;
    } else {
        // Remembers the settings even if no file gets chosen afterwards. The changes below affect
        // only the stored copy, since `plot` already has its own.
        PlotSet& last = drawing.plotted[settings.fmt] = settings;
        last.area = PlotArea::Extents;  // by default, the next plot shows the whole drawing
        last.window.reset();
    }
    choose_file(app, {"Save plot", kind_of(settings.fmt), name, name},
                [plot](App& app, const std::filesystem::path& target) {
                    write(app, target,
                          {"Plotting", [plot] { return plot->pages(); },
                           [plot](const auto& pages) { return plot->bytes(pages); }});
                });
}

void pick_window(App& app) {
    // Takes the dialog out, so its settings live on only in the callback for the end of the
    // command. The dialog that opens then is a new one, with a fresh preview.
    const auto dialog = app.dialogs.take<PlotDialog>();
    if (!dialog) return;
    const std::string opened_by = app.command_line->last_command;
    app.start("PLOTWINDOW");
    app.command_line->last_command = opened_by;  // Enter repeats this command, and not PLOTWINDOW
    app.when_ended(
        [settings = dialog->settings](App& app) { app.dialogs.open(PlotDialog{settings}); });
}

void take_window(App& app, const BBox& window) {
    // During `pick_window` the dialog is closed, so the rectangle arrives only if this is called
    // after the dialog has opened again.
    if (const auto dialog = app.dialogs.find<PlotDialog>()) {
        dialog->settings.window = window;
        dialog->settings.area = PlotArea::Window;
    }
}

}  // namespace quv::plot
