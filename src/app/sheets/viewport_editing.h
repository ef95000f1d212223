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
/// Carries out a double click at a point of the canvas. A double click on a viewport starts to edit
/// the model there. A double click outside of the edited viewport goes back to the sheet. Returns
/// false if the double click does neither.
bool enter_or_leave_viewport(App& app, P at);

/// Returns the part of the model that the edited viewport has to show, after the user has zoomed or
/// panned in it. Returns nothing if the view has not changed, or if the viewport is locked.
std::optional<layout::ViewportView> changed_view(const Drawing& drawing);
/// Stores in the edited viewport which part of the model the canvas shows. This is no step of UNDO.
void viewport_edit_sync_view(App& app);
/// Sets the scale of the edited viewport, and adapts the canvas. The middle of the viewport stays
/// the same. This is no step of UNDO.
void scale_edited_viewport(App& app, double scale);
/// Adapts the canvas and the look of the model after the edited viewport has changed. If the
/// viewport was deleted, goes back to the sheet.
void follow_viewport(App& app);
/// Lets the canvas show the same part of the model as the edited viewport. To be called after UNDO
/// or REDO, which may have moved or unlocked the viewport. Without this call, the viewport would
/// take over the old view of the canvas.
void keep_edited_view(App& app);

/// Returns a view of the model that fits over the sheet: each point of the model is at the place on
/// the screen where the viewport shows it. `paper` is the view of the sheet.
View through_viewport(const Viewport& viewport, const View& paper);
/// Returns how the model looks in a viewport: the frozen layers and the annotation scale.
SceneLook look_through(const Viewport& viewport, const Document& model);
/// Hides the layers that are frozen in the edited viewport, and shows all others. A viewport stores
/// the names of its frozen layers, but the drawing hides layers by their indices. So this has to be
/// called again after each change of the layers or of the viewport.
void hide_frozen_layers(Drawing& drawing);

}  // namespace sheets
}  // namespace quv
