#pragma once

#include <vector>

#include "ui/canvas/overlays/ground.h"
#include "ui/canvas/renderer.h"

// What a sheet brings to the canvas: its paper, and the model in its viewports.
namespace quv {
struct Drawing;
}

namespace quv::ui {

struct Frame;

/// The viewports of the current layout, and the scenes that have to be as fine as they
/// are seen there.
struct SeenViewports {
    std::vector<CanvasView> views;
    std::vector<Scene::Seen> scenes;
};
/// On what depends how they look. Fitting them to the drawing changes their scales alone.
struct SheetState {
    std::uint64_t drawing = 0, changes = 0;
    LayoutNumber sheet = 0;
    std::vector<double> scales;
    friend bool operator==(const SheetState&, const SheetState&) = default;
};
using ViewportLooks = Cached<SheetState, std::vector<SceneLook>>;
SeenViewports seen_viewports(const Frame& frame, ViewportLooks& kept);
/// Those that reach into the edited viewport, which is a picture of its own in that part
/// of the canvas: a detail over a plan goes on showing while one works in the plan.
std::vector<CanvasView> seen_in_edited(std::vector<CanvasView> viewports, std::size_t edited,
                                       const ScreenRect& canvas, const ScreenRect& part);

struct PaperPlace {
    View view;
    std::pair<double, double> size;
    friend bool operator==(const PaperPlace&, const PaperPlace&) = default;
};
ScreenRect paper_on_screen(const Layout& layout, const View& paper);
/// Whatever shows on the canvas.
Ground ground_of(const Drawing& drawing);
/// The paper with its shadow.
std::shared_ptr<const LooseGeometry> paper_of(const Layout& layout, const View& view,
                                              CachedShapes<PaperPlace>& kept);

}  // namespace quv::ui
