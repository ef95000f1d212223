#pragma once

#include <optional>
#include <span>

#include "model/document.h"

namespace quv {

class App;
struct Drawing;

// Sheets in the place of model space.
namespace sheets {

/// Shows a sheet, or model space without one.
void activate_layout(App& app, std::optional<LayoutNumber> layout);
/// `layout::is_drawn_on`, with what references to the drawing's blocks show.
bool is_drawn_on(const Drawing& drawing, const Layout& layout);
/// Before sheets are shown or printed (`layout::fit_again`).
void fit_views(App& app, std::span<const LayoutNumber> sheets);
/// Fits the view to the paper of the sheet that shows.
void show_whole_sheet(App& app);
/// All objects, and of a sheet its paper with what the viewports show.
void zoom_extents(App& app);
/// Undone steps may have taken away what shows, or have given it another look.
void stay_with_drawing(App& app);

}  // namespace sheets
}  // namespace quv
