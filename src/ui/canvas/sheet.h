#pragma once

#include <vector>

#include "ui/canvas/overlays/light_areas.h"
#include "ui/canvas/renderer.h"

// What the canvas shows of a layout: its paper, and the model in its viewports.
namespace quv {
struct Drawing;
}

namespace quv::ui {

struct Frame;

/// The viewports of the current layout, and the areas of their scenes that are in view.
struct SeenViewports {
    std::vector<CanvasView> views;
    std::vector<Scene::Seen> scenes;
};
/// The values on which the look of the model in a layout's viewports depends. `changes` is a number
/// that is different after each edit. When the program fits a new viewport to the model, the scale
/// of the viewport changes without an edit, so `scales` is compared, too.
struct SheetState {
    std::uint64_t drawing = 0, changes = 0;
    LayoutNumber sheet = 0;
    std::vector<double> scales;
    friend bool operator==(const SheetState&, const SheetState&) = default;
};
using ViewportLooks = Cached<SheetState, std::vector<SceneLook>>;
SeenViewports seen_viewports(const Frame& frame, ViewportLooks& kept);
/// Returns the other viewports that overlap the edited one. While the user works in a viewport with
/// a plan, a smaller viewport with a detail may lie over it, and has to stay visible. `part` is the
/// part of the canvas that the edited viewport covers.
std::vector<CanvasView> seen_in_edited(std::vector<CanvasView> viewports, std::size_t edited,
                                       const ScreenRect& canvas, const ScreenRect& part);

/// The values from which the shapes of the paper are made. The shapes are made again only if one of
/// these values has changed.
struct PaperPlace {
    View view;
    std::pair<double, double> size;
    friend bool operator==(const PaperPlace&, const PaperPlace&) = default;
};
ScreenRect paper_on_screen(const Layout& layout, const View& paper);
/// Returns which parts of the canvas are white and which are dark, for the colours of overlays.
LightAreas light_areas_of(const Drawing& drawing);
/// Returns the white paper of a layout with its shadow.
std::shared_ptr<const LooseGeometry> paper_of(const Layout& layout, const View& view,
                                              CachedShapes<PaperPlace>& kept);

}  // namespace quv::ui
