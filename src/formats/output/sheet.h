#pragma once

#include "base/result.h"
#include "formats/output/page.h"
#include "model/layouts/plot_set.h"

// Makes pages (see page.h) from drawings and their layouts. The functions only read the drawing, so
// any thread may call them with a copy of it.
namespace quv::output {

PlotOptions plot_options(const Document& document, double lw_mul, bool mono);

/// Returns the width and height of a plot's page, in millimetres. `sheet` is the open layout, or
/// null for the model. If the settings plot the area "Layout", the page is as large as this layout.
std::pair<double, double> page_size(const PlotSet& settings, const Layout* sheet);

/// Makes the page of one layout: what its viewports show, and on top of this the layout's own
/// objects.
Result<PlotPage> layout_plot_content(const Document& document, const Layout& layout,
                                     const PlotOptions& options);
/// Makes the pages of several layouts, which go into one file.
Result<std::vector<PlotPage>> layouts_plot_content(const Document& document,
                                                   std::span<const LayoutNumber> layouts,
                                                   const PlotOptions& options);

/// Makes the page of a plot. If the settings plot the area "Extents", "Display" or "Window", `box`
/// is this part of the drawing.
Result<PlotPage> plot_page_for_settings(const Document& document, const PlotSet& settings,
                                        const BBox& box, const Layout* sheet);

}  // namespace quv::output
