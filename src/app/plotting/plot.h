#pragma once

#include <optional>

#include "app/plotting/page_preview.h"

namespace quv {

/// The dialog that plots, or the large picture of the page in its place.
struct PlotDialog {
    PlotSet settings;
    bool only_preview = false;
    PagePreview preview;
};

/// What the dialog held, while somebody picks the area to plot.
struct PlotWindowPick {
    struct Waiting {
        PlotSet settings;
        std::uint64_t space = 0;  // where it is picked
    };
    std::optional<Waiting> dialog;
};

namespace plot {

void open_dialog(App& app, PlotFormat format);
void open_preview(App& app);

/// What Extents, Display and Window mean at this moment.
BBox area(const App& app, const PlotSet& settings);
/// Writes the page to a file that the user chooses.
void write(App& app, const PlotSet& settings);

/// Lets PLOTWINDOW ask for the area; the dialog comes back when it has ended.
void pick_window(App& app);
void take_window(App& app, const BBox& window);
/// Called in every frame.
void return_to_dialog(App& app);

}  // namespace plot
}  // namespace quv
