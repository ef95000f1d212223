#pragma once

#include <optional>
#include <vector>

#include "app/drawings/drawing.h"

namespace quv::sheets {

/// What the frame of a viewport lets through.
struct ViewportClip {
    BBox box;
    std::vector<P> outline;  // within the box; empty when the whole box is open
    bool contains(P p) const;
    /// Whether some of an object lies in it.
    bool shows(const Space& space, EntityIndex index) const;
    std::vector<P> corners() const;  // of the outline, or of the box

  private:
    /// The same for what no reference shows.
    bool shows(const Entity& entity, const StyleContext& styles, double tolerance) const;
};
/// On the sheet.
ViewportClip clip_of(const Viewport& viewport);
/// The same in the coordinates of what is shown: the sheet, or the model inside of a
/// viewport. Frames stay where they are on the screen, whatever that shows.
ViewportClip shown_clip(const Drawing& drawing, const Viewport& viewport);
/// While the model is worked on through a viewport: what lies beyond its frame is neither
/// seen nor picked.
std::optional<ViewportClip> edited_clip(const Drawing& drawing);

/// The view of the sheet, also inside of its viewports.
View paper_view(const Drawing& drawing);

}  // namespace quv::sheets
