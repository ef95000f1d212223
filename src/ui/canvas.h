#pragma once

#include <memory>
#include <optional>

#include "ui/canvas_renderer.h"
#include "ui/frame.h"

namespace quv::ui {

/// What the canvas keeps from frame to frame: its renderer, and geometry that is
/// made anew only when something has changed.
class CanvasState {
  public:
    std::unique_ptr<CanvasRenderer> renderer;  // null without a GPU

    struct Highlight {
        const Drawing* drawing = nullptr;
        std::uint64_t selection = 0, generation = 0;
        std::shared_ptr<const LooseGeometry> shapes;
    } highlight;
};

// --- the parts of the canvas, in the order in which a frame needs them -------

/// The pointer over the canvas in this frame.
struct CanvasPointer {
    std::optional<ScreenPoint> at;
    bool pressed = false;  // the main button, just now
};
CanvasPointer canvas_pointer(Frame& frame);
void zoom_and_pan(Frame& frame, const CanvasPointer& pointer);
void click_on_canvas(Frame& frame, const CanvasPointer& pointer);

void paint_drawing(Frame& frame);
/// What changes with every move of the pointer: previews, crosshair.
void paint_overlays(Frame& frame);

}  // namespace quv::ui
