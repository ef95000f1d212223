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

/// One view of a drawing on the canvas: model space, one of its tiles, or a viewport of a layout.
struct CanvasView {
    const Scene* scene = nullptr;
    /// The document of the scene, which has its texts.
    const Document* document = nullptr;
    /// The point of the drawing that shows at `middle`.
    P center;
    /// Where the point `center` shows, in screen points from the centre of the canvas with y
    /// upwards.
    ScreenPoint middle;
    double scale = 1;  // screen points for each drawing unit
    /// The part of the canvas on which the view may draw, measured from the canvas's upper left
    /// corner.
    std::optional<ScreenRect> clip;
    /// A polygon that clips the view as well, in points from the centre of the canvas with y
    /// upwards. It is empty if the view is clipped by a rectangle only.
    std::vector<P> outline;
    float linetype_scale = 1;
    /// The number of the scene's state (`Scene::generation`). A view thus differs from an older one
    /// if its scene has changed.
    std::uint64_t generation = 0;
    friend bool operator==(const CanvasView&, const CanvasView&) = default;
};

/// Lines and triangles that belong to no scene. Their coordinates are relative to `origin`.
struct LooseGeometry {
    P origin;
    Highlight shapes;
};
template <class Key>
using CachedShapes = Cached<Key, std::shared_ptr<const LooseGeometry>>;

/// Everything on which the image of the canvas depends. The drawing is drawn again only if this
/// changes, so moving the pointer costs nothing.
struct CanvasPicture {
    /// What the picture shows. Until a new picture is complete, an older one of the same subject
    /// can stand in for it.
    struct Subject {
        std::uint64_t drawing = 0, sheet = 0;
        enum Kind : std::uint8_t { Model, Sheet, Viewport, Block } kind = Model;
        friend bool operator==(const Subject&, const Subject&) = default;
    } subject;
    ScreenRect canvas;
    float pixels_per_point = 1;
    std::uint32_t background = 0;
    bool lineweights = true;
    /// Where the paper of a layout lies, in the coordinates of `canvas`.
    ScreenRect paper{0, 0, 0, 0};
    /// Lines up to this many points beside the paper are as dark as on it: a frame may lie exactly
    /// on the edge of the paper.
    static constexpr float paper_edge = 4;
    DisplayToggles toggles;
    bool refined = true;  // the scenes are as fine as the views need them
    /// What lies below the drawing: the grid, or the paper of a layout. Its coordinates are points
    /// from the centre of the canvas with y upwards.
    std::shared_ptr<const LooseGeometry> ground;
    std::vector<CanvasView> viewports;  // the viewports of a layout, drawn below its own objects
    std::vector<CanvasView> views;      // drawn above the viewports, in this order
    /// For each view, the new objects that the running command offers. They are drawn among the
    /// objects of the drawing, by their draw order.
    std::vector<CanvasView> coming;
    /// For each view, the highlight of selected objects. Empty if there is nothing to highlight.
    std::vector<std::shared_ptr<const LooseGeometry>> highlights;
    friend bool operator==(const CanvasPicture&, const CanvasPicture&) = default;
};

/// Returns the part of the drawing that a view shows, with a margin for wide lines.
BBox seen_through(const CanvasPicture& picture, const CanvasView& view);

/// What changes with every move of the pointer. It is drawn over the picture, through the picture's
/// first view.
struct CanvasOverlay {
    /// Objects that the running command moves. `place` leads from their original place to the one
    /// at the pointer.
    std::shared_ptr<const LooseGeometry> moving;
    Affine place;
    /// New objects that follow the pointer, in their own colours.
    std::optional<CanvasView> coming;
    std::vector<TextLabel> labels;
    bool empty() const { return !moving && !coming && labels.empty(); }
};

/// Draws scenes on the GPU, a large one over several frames.
class CanvasRenderer {
  public:
    CanvasRenderer();
    ~CanvasRenderer();

    /// A texture that shows the canvas, and the place on the screen where it belongs.
    struct Image {
        std::uintptr_t texture = 0;  // 0 if there is nothing to show yet
        ScreenRect place;
        /// Set if the texture shows an older picture, and `place` moves and scales it to the
        /// current view. The caller should ask for the new picture after this many seconds.
        std::optional<double> again_in;
    };
    /// Returns the image of this picture. While that isn't complete, returns an older one in its
    /// place. If the view is `in_motion`, a picture that takes long isn't even begun.
    Image draw(const CanvasPicture& picture, bool in_motion);
    /// Draws the layout around the viewport that is being edited. The call of `draw` for the
    /// viewport itself comes afterwards.
    Image draw_around(const CanvasPicture& sheet);
    /// Draws the overlay directly into the program's window, over the last picture. `window_height`
    /// is in pixels.
    void draw_overlay(const CanvasOverlay& overlay, int window_height);

  private:
    struct Drawing;
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace quv::ui
