/*
 * Shows the Plot dialog in one of two forms: the settings with a small preview beside them, or
 * only a large preview. Both use the same `PlotDialog`, so switching keeps the settings. The form
 * edits them before the preview is drawn, which therefore follows in the same frame. What the user
 * pressed is gathered in flags and acted on after the layout is complete.
 */
#include "app/plotting/plot.h"

#include <algorithm>

#include "base/text.h"
#include "model/layouts/layout.h"
#include "ui/dialogs/dialogs.h"
#include "ui/dialogs/page.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

namespace quv::ui {
namespace {

PageRequest request_of(const Frame& frame, const PlotDialog& dialog) {
    return {dialog.settings, frame.app.drawing().edited_sheet()};
}

/// Shows the choice of the area to plot. Returns whether the user wants to pick the corners of a
/// window in the drawing.
bool choose_area(PlotSet& settings, bool on_sheet) {
    const Row row({.label = "What to plot"});
    // A sheet offers Layout and Extents. Otherwise the choices are Extents, Display and, once its
    // corners are known, Window; until then a button stands in its place to pick them.
    if (on_sheet) option("Layout", settings.area, PlotArea::Layout);
    option("Extents", settings.area, PlotArea::Extents);
    if (on_sheet) return false;
    option("Display", settings.area, PlotArea::Display);
    if (!settings.window) return button("Window...");
    option("Window", settings.area, PlotArea::Window);
    return button("Pick again <", {.tooltip = "Pick the window's corners in the drawing"});
}

void choose_scale(std::optional<double>& scale) {
    constexpr std::string_view fit = "Fit to paper";
    std::vector<std::string_view> labels{fit};
    for (const layout::StandardScale& standard : layout::standard_scales) {
        labels.push_back(standard.label);
    }
    const std::string chosen = scale ? layout::scale_label(*scale) : std::string(fit);
    if (const auto row = choice("Scale", chosen, labels)) {
        // An empty scale means "Fit to paper", which is row 0. The standard scales therefore start
        // at row 1, and row 3 takes `standard_scales[2]`.
        scale.reset();
        if (*row > 0) scale = layout::standard_scales[*row - 1].value;
    }
}

/// Shows all settings of the plot. Returns whether the user wants to pick the corners of a window
/// in the drawing.
bool settings_form(PlotSet& settings, bool on_sheet) {
    const Form form;
    {
        const Row row({.label = "Output"});
        option("PDF", settings.fmt, PlotFormat::Pdf);
        option("SVG", settings.fmt, PlotFormat::Svg);
        option("PNG", settings.fmt, PlotFormat::Png);
    }
    const bool picks = choose_area(settings, on_sheet);
    // Read after `choose_area`, so the rows for scale and paper vanish as soon as the user chooses
    // Layout.
    const bool own_paper = settings.area != PlotArea::Layout;
    if (own_paper) choose_scale(settings.scale);
    // PNG is the only one of the three formats made of pixels, so only it needs a resolution.
    if (settings.fmt == PlotFormat::Png) {
        number("Resolution (dpi)", settings.dpi, {.least = 30, .most = 600, .drag = 1});
    }
    number("Lineweight scale", settings.lw_mul, {.least = 0.1, .most = 10, .drag = 0.05});
    if (own_paper) paper_row(settings.paper, settings.landscape);
    toggle("Black and white", settings.mono);
    return picks;
}

void large_preview(Frame& frame, PlotDialog& dialog) {
    const auto [width, height, pixels] = frame.window.size();
    // Leaves room for the rest of the dialog: a window of 1280 x 800 points gives min(1130, 640) =
    // 640. In a tiny window the side stays at 100.
    const float side = std::max(std::min(width - 150, height - 160), 100.0f);
    const PageRequest request = request_of(frame, dialog);
    const Modal modal("Plot Preview",
                      std::max(page_picture_size(frame, request, side).width, 200.0f));
    page_picture(frame, dialog.preview, request, side);
    const Row row;
    // Keeps the dialog open; the next frame shows the form with the settings.
    if (button("Plot…", {.style = ButtonLook::Main})) dialog.only_preview = false;
    if (button("Close", {.cancels = true})) frame.app.dialogs.close<PlotDialog>();
}

}  // namespace

void show_dialog(Frame& frame, PlotDialog& dialog) {
    if (dialog.only_preview) return large_preview(frame, dialog);
    constexpr float width = 790, settings_width = 480;
    // A window 700 points wide leaves 220 for the preview. At 900 the 420 left are cut to 300, and
    // at 600 the 120 left are raised to 150.
    const float preview_side =
        std::clamp(frame.window.size().width - settings_width, 150.0f, 300.0f);
    const bool on_sheet = frame.app.drawing().shown_layout().has_value();
    const Modal modal("Plot", width);
    bool picks = false, plots = false, cancelled = false;
    {
        const Row columns;
        {
            const Column settings;
            picks = settings_form(dialog.settings, on_sheet);
            gap();
            const Row row;
            // The fields are laid out before this check, so it covers their input of this frame.
            // If a value is invalid, pressing the button leaves the dialog open.
            plots = button("Plot...", {.style = ButtonLook::Main}) && all_input_is_valid();
            cancelled = button("Cancel", {.cancels = true});
        }
        // The 8 points are the edges of 4 that `page_picture` adds on both sides.
        const Column preview({.width = preview_side + 8});
        text("Preview", {.color = theme::muted});
        page_picture(frame, dialog.preview, request_of(frame, dialog), preview_side);
    }
    // Returns before the close below, so picking a window doesn't end the dialog here.
    if (picks) return plot::pick_window(frame.app);
    if (plots || cancelled) frame.app.dialogs.close<PlotDialog>();
    if (plots) plot::write(frame.app, dialog.settings);
}

}  // namespace quv::ui
