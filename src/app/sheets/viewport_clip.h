#pragma once

#include <optional>
#include <vector>

#include "app/drawings/drawing.h"

namespace quv::sheets {

/// The area in which a viewport shows the model.
struct ViewportClip {
    BBox box;
    /// The polygon to which the viewport is clipped, inside of `box`. If it is empty, the whole box
    /// shows the model.
    std::vector<P> outline;
    bool contains(P p) const;
    /// Whether a part of an object lies in the area of the viewport.
    bool shows(const Space& space, EntityIndex index) const;
    std::vector<P> corners() const;  // corners of the outline or, without one, of the box

  private:
    /// Whether a part of an entity lies in the area of the viewport. The entity must not be a block
    /// reference.
    bool shows(const Entity& entity, const StyleContext& styles, double tolerance) const;
};
/// Returns the area of a viewport in the coordinates of its sheet.
ViewportClip clip_of(const Viewport& viewport);
/// Returns the area of a viewport in the coordinates of the sheet or, while a viewport is edited,
/// in those of the model. The area stays at its place on the screen while the user zooms inside the
/// viewport.
ViewportClip shown_clip(const Drawing& drawing, const Viewport& viewport);
/// Returns the area of the edited viewport, in the coordinates of the model. Objects outside of it
/// are neither shown nor picked. Returns nothing if no viewport is edited.
std::optional<ViewportClip> edited_clip(const Drawing& drawing);

/// Returns the view of the open sheet, also while one of its viewports is edited.
View paper_view(const Drawing& drawing);

}  // namespace quv::sheets
