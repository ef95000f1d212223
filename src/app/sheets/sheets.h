#pragma once

#include <optional>
#include <span>

#include "model/document.h"

namespace quv {

class App;
struct Drawing;

// Shows sheets in place of model space.
namespace sheets {

/// Shows the sheet of a layout, or model space if no layout is given.
void activate_layout(App& app, std::optional<LayoutNumber> layout);
/// Whether the user has drawn on a sheet where the model shows, see `layout::is_drawn_on`.
bool is_drawn_on(const Drawing& drawing, const Layout& layout);
/// Fits viewports that show the whole model to its present size, see `layout::fit_again`. To be
/// called before sheets are shown or printed.
void fit_views(App& app, std::span<const LayoutNumber> sheets);
/// Fits the view to the paper of the sheet that shows.
void show_whole_sheet(App& app);
/// Fits the view to all objects of the space that is shown, and on a sheet also to its paper.
void zoom_extents(App& app);
/// Adapts what is shown after the drawing's layouts have changed. Leaves the sheet if it was
/// deleted, and follows the edited viewport.
void stay_with_drawing(App& app);

}  // namespace sheets
}  // namespace quv
