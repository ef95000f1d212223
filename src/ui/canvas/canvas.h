#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "app/properties/selection_summary.h"
#include "platform/clock.h"
#include "ui/canvas/new_objects.h"
#include "ui/canvas/overlays/overlay.h"
#include "ui/canvas/renderer.h"
#include "ui/canvas/sheet.h"
#include "ui/frame/frame.h"

namespace quv::ui {

/// Returns the highlight of those `objects` that lie in `area`, at least partly: lines and
/// translucent triangles that are drawn over the objects.
std::shared_ptr<const LooseGeometry> highlight_of(const Space& space,
                                                  std::span<const EntityIndex> objects,
                                                  const Scene::SeenArea& area);

/// The shapes of the objects that the running command is about to move, at their original place.
/// `shapes` is complete only within the area `drawn`: shapes outside of this area may be missing.
struct MovingObjects {
    SharedList<EntityIndex> objects;
    std::uint64_t generation = 0;  // `Scene::generation` when the shapes were made
    Scene::SeenArea drawn{};
    std::shared_ptr<const LooseGeometry> shapes;
};
/// Returns the shapes of the objects that a command is about to move, at their original place.
/// May leave out objects outside of the area `seen`, because they are out of view after the move.
/// Shapes that `kept` has already are not made again.
std::shared_ptr<const LooseGeometry> moving_shapes(const Space& space,
                                                   const SharedList<EntityIndex>& objects,
                                                   const Scene::SeenArea& seen,
                                                   MovingObjects& kept);

/// What the canvas keeps from one frame to the next: its renderer, and shapes that are made again
/// only after a change.
class CanvasState {
  public:
    std::unique_ptr<CanvasRenderer> renderer;  // null without a GPU
    bool refined = true;  // the last frame showed all objects at their final resolution
    /// The part of the canvas in which the user draws: all of it or, while a viewport is edited,
    /// that viewport.
    ScreenRect place;

    /// The values from which the lines of the grid are made. The lines are made again only if one
    /// of these values has changed.
    struct GridKey {
        std::vector<View> views;  // one for each tile of model space
        double step = 0;
        friend bool operator==(const GridKey&, const GridKey&) = default;
    };
    CachedShapes<GridKey> grid;
    CachedShapes<PaperPlace> paper;
    ViewportLooks viewport_looks;
    /// The values from which the list of highlighted objects is made: the selection, and the
    /// objects with which the running command works.
    struct Chosen {
        Space::Moment moment;
        SharedList<EntityIndex> held;
        friend bool operator==(const Chosen&, const Chosen&) = default;
    };
    Cached<Chosen, SharedList<EntityIndex>> chosen;
    /// The values from which a highlight is made. They are the same for selected objects and for
    /// the objects of a command. So nothing is drawn again when MOVE takes over the selection.
    struct HighlightKey {
        std::uint64_t generation = 0;  // `Scene::generation` when the highlight was made
        SharedList<EntityIndex> objects;
        double tolerance = 0;
        BBox area;
        friend bool operator==(const HighlightKey&, const HighlightKey&) = default;
    };
    /// The highlight in one tile of model space. While a highlight for a new view is being made
    /// (`next`), the old one stays on the screen.
    struct TileHighlight {
        HighlightKey over;
        std::shared_ptr<const LooseGeometry> shapes;
        std::shared_ptr<Scene::HighlightWork> next;
    };
    std::vector<TileHighlight> highlights;
    MovingObjects moving;
    NewObjects new_objects;

    /// When the view last moved, and its position since then.
    struct Motion {
        P center;
        double scale = 0;
        platform::Instant at;
    } motion;

    /// A press of the main mouse button that has not ended yet. `Drawing` is a press on the
    /// drawing, which becomes a click or a selection window. `Grip` drags a grip. `Corner` drags a
    /// window for which the running command asks.
    struct Press {
        ScreenPoint at;
        P in_drawing;
        std::uint64_t space = 0;  // `Space::serial` of the space in which the button was pressed
        enum class On : std::uint8_t { Drawing, Grip, Corner } on{};
    };
    std::optional<Press> press;
    /// The last press has answered a command or closed a list. The next presses of a double or
    /// triple click then do nothing.
    bool press_is_answered = false;

    /// Facts about the selection and the clipboard that the context menu of the drawing needs. They
    /// are found once, when the menu opens.
    struct DrawingMenu {
        /// The state of the scene and the selection when the menu opened. The menu closes when this
        /// state changes.
        Space::Moment moment;
        /// The point of the drawing at which the menu was opened.
        P at;
        SelectionSummary selected;
        bool can_ungroup = false;
        bool can_paste = false;
    } drawing_menu;

    GroupBoxes group_boxes;
    HoveredOutline hovered;
    CanvasOverlay overlay;  // what follows the pointer in this frame
    int window_height = 0;  // height of the program's window in pixels
};

// --- the parts of the canvas, in the order in which a frame needs them -------

/// The pointer over the canvas in this frame.
struct CanvasPointer {
    std::optional<ScreenPoint> at;
    int presses = 0;  // 1 if the main button was pressed in this frame, 2 for a double click
    bool right_pressed = false;
};
CanvasPointer canvas_pointer(Frame& frame);
/// Gives each tile of model space its place on the canvas. A click on a tile makes it the active
/// one, in which the user draws.
void choose_tile(Frame& frame);
void zoom_and_pan(Frame& frame, const CanvasPointer& pointer);
void click_on_canvas(Frame& frame, const CanvasPointer& pointer);
void right_click_on_canvas(Frame& frame, const CanvasPointer& pointer);
/// Lays out the context menu that the drawing has while no command runs. The menu opens if `open`
/// is true.
void drawing_menu(Frame& frame, bool open);
/// Lays out the list that asks which of several objects under a click is meant.
void selection_cycling_list(Frame& frame);

/// Draws the background, the drawing and the highlight of selected objects.
void paint_drawing(Frame& frame);
/// Returns the colour of the canvas behind the model, or around the paper of a layout.
Rgba canvas_color(const Drawing& drawing);
/// Returns what the renderer needs to show a scene through `view`, which covers all of `canvas` or
/// a part of it.
CanvasView canvas_view_of(const Scene& scene, const Document& document, const View& view,
                          const ScreenRect& canvas);
/// Notes in `scenes` that this area of `scene` is in view.
void add_area(std::vector<Scene::Seen>& scenes, Scene& scene, const Scene::SeenArea& area);
/// Draws what the running command would add or change if the user clicked now.
void paint_preview(Frame& frame, const Overlay& overlay);
void paint_dragged_window(const Frame& frame, const Overlay& overlay);

/// Returns the largest distance between a curve and the chords drawn in its place, in drawing
/// units. This distance equals 0.2 pixels at the scale of the current view. The second function
/// uses another scale, `scale` pixels for each drawing unit.
double shown_tolerance(const Frame& frame);
double shown_tolerance(const Frame& frame, double scale);
/// Returns `shown_tolerance`, rounded down to a power of two. Shapes can be kept until this value
/// changes, so zooming doesn't make them anew with each step.
double kept_tolerance(const Frame& frame, double scale);

}  // namespace quv::ui
