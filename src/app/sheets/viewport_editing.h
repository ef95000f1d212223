#pragma once

#include <cstddef>
#include <optional>

#include "model/layouts/layout.h"

namespace quv {

class App;
struct Drawing;
struct SceneLook;
struct View;

// Lets the user edit the model through a viewport of the open sheet. The canvas shows the model at
// the place where the sheet shows it. Zooming and panning change what the viewport shows.
namespace sheets {

void viewport_edit_enter(App& app, std::size_t viewport);
/// Goes back to the sheet, if a viewport is being edited.
void viewport_edit_exit(App& app);
/// Carries out MSPACE: starts to edit the model through the viewport that was added last.
void enter_active_viewport(App& app);
void leave_viewport(App& app);  // carries out PSPACE
/// Carries out a double click at a point of the canvas. On a viewport, it starts to edit the model
/// there. Outside of the edited viewport, it goes back to the sheet. Returns whether one of them
/// has happened.
bool enter_or_leave_viewport(App& app, P at);

/// Returns what the edited viewport would show if it took the view of the canvas. Returns nothing
/// if it has this view already, or if it is locked.
std::optional<layout::ViewportView> changed_view(const Drawing& drawing);
/// Gives the edited viewport the view of the canvas, without a step of UNDO.
void viewport_edit_sync_view(App& app);
/// Sets the scale of the edited viewport, without a step of UNDO. The middle of the viewport stays
/// the same, and the canvas follows.
void scale_edited_viewport(App& app, double scale);
/// Adapts the canvas and the look of the model after the edited viewport has changed. If the
/// viewport was deleted, goes back to the sheet.
void follow_viewport(App& app);
/// Lets the canvas show what the edited viewport shows, after UNDO or REDO. They may have moved or
/// unlocked the viewport, which would otherwise take another view from the canvas.
void keep_edited_view(App& app);

/// Returns the view in which each point of the model is where the sheet shows it through the
/// viewport. `paper` is the view of the sheet.
View through_viewport(const Viewport& viewport, const View& paper);
/// Returns the look that the model has in a viewport.
SceneLook look_through(const Viewport& viewport, const Document& model);
/// Hides the layers that are frozen in the edited viewport, and shows all others. To be called
/// again when the layers or the viewport have changed, since viewports know layers by their names.
void hide_frozen_layers(Drawing& drawing);

}  // namespace sheets
}  // namespace quv
