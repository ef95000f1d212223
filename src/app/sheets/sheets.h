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
/// Whether the user has drawn objects in the area of a sheet where viewports show the model.
/// Ignores the title block.
bool is_drawn_on(const Drawing& drawing, const Layout& layout);
/// Adapts the viewports that always show the whole model to the present size of the model. To be
/// called before sheets are shown or printed.
void fit_views(App& app, std::span<const LayoutNumber> sheets);
/// Fits the view to the paper of the sheet that the user sees.
void show_whole_sheet(App& app);
/// Fits the view to all objects of the space that is shown, and on a sheet also to its paper.
void zoom_extents(App& app);
/// Follows a change of the drawing's layouts. If the sheet that the user sees was deleted, goes
/// back to model space. If the edited viewport has changed, updates its view.
void stay_with_drawing(App& app);

}  // namespace sheets
}  // namespace quv
