#pragma once

#include "app/plotting/page_preview.h"

namespace quv {

/// The dialog that plots a page. With `only_preview`, it shows only a large picture of the page.
struct PlotDialog {
    PlotSet settings;
    bool only_preview = false;
    PagePreview preview;
};

namespace plot {

void open_dialog(App& app, PlotFormat format);
void open_preview(App& app);

/// Returns the part of the drawing that the plot area "Extents", "Display" or "Window" covers at
/// present.
BBox area(const App& app, const PlotSet& settings);
/// Asks the user for a file, and writes the page to it.
void write(App& app, const PlotSet& settings);

/// Closes the dialog and starts PLOTWINDOW, which asks for an area. The dialog opens again when the
/// command has ended.
void pick_window(App& app);
/// Makes a rectangle the plot area of the open plot dialog. Does nothing if the dialog isn't open,
/// as after a typed PLOTWINDOW.
void take_window(App& app, const BBox& window);

}  // namespace plot
}  // namespace quv
