#pragma once

#include <vector>

#include "ui/canvas/renderer.h"

// What a sheet brings to the canvas: its paper, and the model in its viewports.
namespace quv::ui {

struct Frame;

/// The viewports of the current layout, and the scenes that have to be as fine as they
/// are seen there.
struct SeenViewports {
    std::vector<CanvasView> views;
    std::vector<Scene::Seen> scenes;
};
/// How they look depends on the drawing alone.
struct SheetState {
    std::uint64_t drawing = 0, changes = 0;
    LayoutNumber sheet = 0;
    friend bool operator==(const SheetState&, const SheetState&) = default;
};
using ViewportLooks = Cached<SheetState, std::vector<SceneLook>>;
SeenViewports seen_viewports(const Frame& frame, ViewportLooks& kept);

struct PaperPlace {
    View view;
    std::pair<double, double> size;
    friend bool operator==(const PaperPlace&, const PaperPlace&) = default;
};
/// The paper with its shadow.
std::shared_ptr<const LooseGeometry> paper_of(const Layout& layout, const View& view,
                                              CachedShapes<PaperPlace>& kept);

}  // namespace quv::ui
