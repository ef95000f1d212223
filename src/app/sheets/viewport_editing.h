#pragma once

#include <cstddef>
#include <optional>

#include "model/layouts/layout.h"

namespace quv {

class App;
struct Drawing;
struct SceneLook;
struct View;

// Work on the model through a viewport of the sheet that shows. The canvas shows it
// just where the sheet does; zooming and panning change what the viewport shows.
namespace sheets {

void viewport_edit_enter(App& app, std::size_t viewport);
/// Back to the sheet, if a viewport is being edited.
void viewport_edit_exit(App& app);
/// MSPACE: through the viewport that was added last.
void enter_active_viewport(App& app);
void leave_viewport(App& app);  // PSPACE
/// A double click leads into the viewport there, and beyond its frame back to the sheet;
/// whether it did.
bool enter_or_leave_viewport(App& app, P at);

/// What the canvas makes the edited viewport show; none when that is its view already,
/// or when it is locked.
std::optional<layout::ViewportView> changed_view(const Drawing& drawing);
/// The viewport takes the view of the canvas. That is no step of UNDO.
void viewport_edit_sync_view(App& app);
/// The edited viewport, and with it the canvas, shows the model at a scale of the paper
/// around the same middle. That is no step either.
void scale_edited_viewport(App& app, double scale);
/// The canvas and the model's looks follow the edited viewport.
void follow_viewport(App& app);
/// After UNDO or REDO the edited viewport may be free to take other views, or stand elsewhere. It
/// keeps its view, and the canvas follows.
void keep_edited_view(App& app);

/// The view of the model that shows every point where the sheet has it.
View through_viewport(const Viewport& viewport, const View& paper);
/// How the model looks through a viewport.
SceneLook look_through(const Viewport& viewport, const Document& model);
/// Inside of a viewport: its frozen layers by their names, as layers and viewport are now.
void hide_frozen_layers(Drawing& drawing);

}  // namespace sheets
}  // namespace quv
