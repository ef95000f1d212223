#pragma once

#include "base/result.h"
#include "formats/output/page.h"
#include "model/layouts/plot_set.h"

// What lands on a sheet of paper. Both functions take a copy of the whole drawing
// and may run on any thread.
namespace quv::output {

PlotOptions plot_options(const Document& document, double lw_mul, bool mono);

/// Width and height of the page of a plot. `sheet` is the layout that is shown, if
/// any, which the area Layout means.
std::pair<double, double> page_size(const PlotSet& settings, const Layout* sheet);

/// The sheet of one layout: what its viewports show, and its own objects on top.
Result<PlotPage> layout_plot_content(const Document& document, const Layout& layout,
                                     const PlotOptions& options);
/// The sheets of several layouts, for one file.
Result<std::vector<PlotPage>> layouts_plot_content(const Document& document,
                                                   std::span<const LayoutNumber> layouts,
                                                   const PlotOptions& options);

/// The page of a plot. `box` is what Extents, Display or Window mean at this moment.
Result<PlotPage> plot_page_for_settings(const Document& document, const PlotSet& settings,
                                        const BBox& box, const Layout* sheet);

}  // namespace quv::output
