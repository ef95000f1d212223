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
    /// The document from which the scene was made. The texts are drawn from it.
    const Document* document = nullptr;
    /// The point of the drawing that appears at `middle` on the screen.
    P center;
    /// Where `center` appears on the screen, in screen points from the centre of the canvas with y
    /// upwards.
    ScreenPoint middle;
    double scale = 1;  // screen points for each drawing unit
    /// The part of the canvas on which the view may draw, measured from the canvas's upper left
    /// corner.
    std::optional<ScreenRect> clip;
    /// If the view is not a rectangle: the polygon that clips it, in screen points from the centre
    /// of the canvas with y upwards. Otherwise empty.
    std::vector<P> outline;
    float linetype_scale = 1;
    /// `Scene::generation` when this view was made. If the scene has changed since then, a new view
    /// has another number here. So the two views are not equal, and the canvas is drawn again.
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
    /// Lines in the foreground colour are black on the paper, and white on the dark canvas beside
    /// it. They stay black up to this distance from the paper, in points of the screen. Otherwise,
    /// a border line exactly on the edge of the paper would be half white.
    static constexpr float paper_edge = 4;
    DisplayToggles toggles;
    bool refined = true;  // the scenes are tessellated as finely as the views need
    /// What lies below the drawing: the grid, or the paper of a layout. Its coordinates are screen
    /// points from the centre of the canvas with y upwards.
    std::shared_ptr<const LooseGeometry> ground;
    std::vector<CanvasView> viewports;  // the viewports of a layout, drawn below its own objects
    std::vector<CanvasView> views;  // what the user edits, drawn above `viewports` in this order
    /// For each view, the new objects that the running command would add. They are drawn among the
    /// objects of the drawing, by their draw order.
    std::vector<CanvasView> new_objects;
    /// For each view, the highlight of selected objects. Empty if there is nothing to highlight.
    std::vector<std::shared_ptr<const LooseGeometry>> highlights;
    friend bool operator==(const CanvasPicture&, const CanvasPicture&) = default;
};

/// Returns the part of the drawing that a view shows, with a margin for wide lines.
BBox seen_through(const CanvasPicture& picture, const CanvasView& view);

/// Shapes that change with every move of the pointer. They are drawn over the drawing, in the view
/// in which the user works. This is the first of `CanvasPicture::views`.
struct CanvasOverlay {
    /// Objects that the running command moves. `place` is the transformation that moves them from
    /// their original place to the pointer.
    std::shared_ptr<const LooseGeometry> moving;
    Affine place;
    /// New objects that follow the pointer, in their own colours.
    std::optional<CanvasView> new_objects;
    std::vector<TextLabel> labels;
    bool empty() const { return !moving && !new_objects && labels.empty(); }
};

/// Draws scenes on the GPU. A large scene is drawn over several frames.
class CanvasRenderer {
  public:
    CanvasRenderer();
    ~CanvasRenderer();

    /// A texture that shows the canvas, and the place on the screen where it belongs.
    struct Image {
        std::uintptr_t texture = 0;  // 0 if there is nothing to show yet
        ScreenRect place;
        /// Seconds after which the caller should call `draw` again, because the texture still shows
        /// an older picture. Absent if the texture is up to date.
        std::optional<double> again_in;
    };
    /// Returns a texture that shows what `picture` describes. Until the new texture is complete,
    /// returns an older one in its place. While the view is `in_motion`, a picture that takes long
    /// to draw is not even begun.
    Image draw(const CanvasPicture& picture, bool in_motion);
    /// Draws the layout around the viewport that is being edited. Has to be called before `draw`,
    /// which draws the viewport itself.
    Image draw_around(const CanvasPicture& sheet);
    /// Draws the overlay directly into the program's window, over the last picture. `window_height`
    /// is in pixels.
    void draw_overlay(const CanvasOverlay& overlay, int window_height);

  private:
    struct RenderedPicture;
    struct State;
    std::unique_ptr<State> state_;
};

}  // namespace quv::ui
