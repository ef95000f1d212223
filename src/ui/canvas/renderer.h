#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "app/view/view.h"
#include "base/cached.h"
#include "display/scene/scene.h"
#include "model/document.h"

namespace quv::ui {

/// One look into a drawing on the canvas: model space, a tile, a viewport.
struct CanvasView {
    const Scene* scene = nullptr;
    const Document* document = nullptr;  // of the scene, for its texts
    P center;                            // the drawing point …
    ScreenPoint middle;              // … that stands here, from the canvas's middle, y upwards
    double scale = 1;                // points for each drawing unit
    std::optional<ScreenRect> clip;  // from the canvas's upper left corner
    /// Nothing is drawn beside it either; from the canvas's middle, y upwards.
    std::vector<P> outline;
    float linetype_scale = 1;
    std::uint64_t generation = 0;  // of the scene
    friend bool operator==(const CanvasView&, const CanvasView&) = default;
};

/// Lines and triangles outside any scene, relative to `origin`.
struct LooseGeometry {
    P origin;
    Highlight shapes;
};
template <class Key>
using CachedShapes = Cached<Key, std::shared_ptr<const LooseGeometry>>;

/// Everything that the picture of the canvas depends on. Only a change of it
/// lets the drawing be drawn again; a moving pointer does not.
struct CanvasPicture {
    /// Of what: an older picture of the same can stand in for it.
    struct Subject {
        std::uint64_t drawing = 0, sheet = 0;
        enum Kind : std::uint8_t { Model, Sheet, Viewport, Block } kind = Model;
        friend bool operator==(const Subject&, const Subject&) = default;
    } subject;
    ScreenRect canvas;
    float pixels_per_point = 1;
    std::uint32_t background = 0;
    bool lineweights = true;
    ScreenRect paper{0, 0, 0, 0};  // on the screen, as the canvas
    /// So many points beside it lines are still dark: a frame may lie on its very edge.
    static constexpr float paper_edge = 4;
    DisplayToggles toggles;
    bool refined = true;  // the scenes are as fine as the views show them
    /// Below the drawing, in points from the canvas's middle, y upwards.
    std::shared_ptr<const LooseGeometry> ground;
    std::vector<CanvasView> viewports;  // of a sheet, below its own objects
    std::vector<CanvasView> views;      // drawn in this order
    /// For each view what is not in the drawing yet, among its objects by draw order.
    std::vector<CanvasView> coming;
    /// For each view what glows over the drawing, if anything does.
    std::vector<std::shared_ptr<const LooseGeometry>> highlights;
    friend bool operator==(const CanvasPicture&, const CanvasPicture&) = default;
};

/// The part of the drawing that a view shows, with a margin for wide lines.
BBox seen_through(const CanvasPicture& picture, const CanvasView& view);

/// What changes with every move of the pointer, seen through the first view.
struct CanvasOverlay {
    /// Objects that follow the pointer, and where they stand now.
    std::shared_ptr<const LooseGeometry> moving;
    Affine place;
    /// New ones, in their own looks.
    std::optional<CanvasView> coming;
    std::vector<TextLabel> labels;
    bool empty() const { return !moving && !coming && labels.empty(); }
};

/// Draws scenes on the GPU, a large one over several frames.
class CanvasRenderer {
  public:
    CanvasRenderer();
    ~CanvasRenderer();

    /// A texture and where on the screen it belongs.
    struct Image {
        std::uintptr_t texture = 0;  // none when there is nothing to show yet
        ScreenRect place;
        /// Set when this is an older picture, moved and stretched to where it is
        /// now: ask for the new one again after so many seconds.
        std::optional<double> again_in;
    };
    /// While the view is `in_motion`, a picture that takes long is not begun.
    Image draw(const CanvasPicture& picture, bool in_motion);
    /// While a viewport is edited: the sheet around it, before `draw` shows the viewport.
    Image draw_around(const CanvasPicture& sheet);
    /// Draws over the last picture, straight into a window of this height in pixels.
    void draw_overlay(const CanvasOverlay& overlay, int window_height);

  private:
    struct Drawing;
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace quv::ui
