#pragma once

#include "app/plotting/page_preview.h"

namespace quv {

/// The dialog that plots, or the large picture of the page in its place.
struct PlotDialog {
    PlotSet settings;
    bool only_preview = false;
    PagePreview preview;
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
/// Gives it to the dialog, unless somebody has picked it without one.
void take_window(App& app, const BBox& window);

}  // namespace plot
}  // namespace quv
