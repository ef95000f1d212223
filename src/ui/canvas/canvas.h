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

/// Those of the objects that stand in this area, as they glow over the drawing.
std::shared_ptr<const LooseGeometry> glow_of(const Space& space,
                                             std::span<const EntityIndex> objects,
                                             const Scene::SeenArea& area);

/// What a command is about to move, at the place where it still lies, as far as it has been
/// drawn.
struct MovingObjects {
    SharedList<EntityIndex> objects;
    std::uint64_t generation = 0;  // of the scene
    Scene::SeenArea drawn{};
    std::shared_ptr<const LooseGeometry> shapes;
};
/// `seen` is where the objects stand that will be in sight.
std::shared_ptr<const LooseGeometry> moving_shapes(const Space& space,
                                                   const SharedList<EntityIndex>& objects,
                                                   const Scene::SeenArea& seen,
                                                   MovingObjects& kept);

/// What the canvas keeps from frame to frame: its renderer, and geometry that is
/// made anew only when something has changed.
class CanvasState {
  public:
    std::unique_ptr<CanvasRenderer> renderer;  // null without a GPU
    bool refined = true;  // in the last frame, the scenes were as fine as they are seen
    /// Where it draws what is edited: all of the canvas, or one viewport.
    ScreenRect place;

    struct Ground {
        std::vector<View> views;  // one for each tile
        double step = 0;
        friend bool operator==(const Ground&, const Ground&) = default;
    };
    CachedShapes<Ground> ground;
    CachedShapes<PaperPlace> paper;
    ViewportLooks viewport_looks;
    /// What is selected, and what the running command holds.
    struct Chosen {
        Space::Moment moment;
        SharedList<EntityIndex> held;
        friend bool operator==(const Chosen&, const Chosen&) = default;
    };
    Cached<Chosen, SharedList<EntityIndex>> chosen;
    /// Over these objects: a command that takes over the selection changes nothing.
    struct Glow {
        std::uint64_t generation = 0;  // of the scene
        SharedList<EntityIndex> objects;
        double tolerance = 0;
        BBox area;
        friend bool operator==(const Glow&, const Glow&) = default;
    };
    /// While it is drawn as finely as the view needs it now, it shows as it was.
    struct GlowingTile {
        Glow over;
        std::shared_ptr<const LooseGeometry> shapes;
        std::shared_ptr<Scene::HighlightWork> coming;
    };
    std::vector<GlowingTile> glow;
    MovingObjects moving;
    NewObjects coming;

    /// When the view last moved, and to where.
    struct Motion {
        P center;
        double scale = 0;
        platform::Instant at;
    } motion;

    /// The main button is held: on the drawing for a click or a window, on a grip on its way, or
    /// on the first corner of a command's window.
    struct Press {
        ScreenPoint at;
        P in_drawing;
        std::uint64_t space = 0;  // where that is
        enum class On : std::uint8_t { Drawing, Grip, Corner } on{};
    };
    std::optional<Press> press;
    /// A command or a list has got the last press: those that follow it as fast mean nothing else.
    bool press_is_answered = false;

    /// What the menu of the drawing found when it was opened.
    struct DrawingMenu {
        Space::Moment moment;  // it is of no use in another one
        P at;                  // where the pointer was
        SelectionSummary selected;
        bool can_ungroup = false;
        bool can_paste = false;
    } drawing_menu;

    GroupBoxes group_boxes;
    HoveredOutline hovered;
    CanvasOverlay overlay;  // of this frame
    int window_height = 0;  // in pixels
};

// --- the parts of the canvas, in the order in which a frame needs them -------

/// The pointer over the canvas in this frame.
struct CanvasPointer {
    std::optional<ScreenPoint> at;
    int presses = 0;  // of the main button, just now: 2 for a double click
    bool right_pressed = false;
};
CanvasPointer canvas_pointer(Frame& frame);
/// Of several tiles of model space one is active; a click on another one changes
/// to it.
void choose_tile(Frame& frame);
void zoom_and_pan(Frame& frame, const CanvasPointer& pointer);
void click_on_canvas(Frame& frame, const CanvasPointer& pointer);
void right_click_on_canvas(Frame& frame, const CanvasPointer& pointer);
/// What can be done while no command runs; opens once `open` has been true.
void drawing_menu(Frame& frame, bool open);
/// Asks which of several objects under a click is meant.
void selection_cycling_list(Frame& frame);

/// The ground, the drawing and its selection.
void paint_drawing(Frame& frame);
/// Behind the model, or around the paper of a sheet.
Rgba canvas_color(const Drawing& drawing);
/// How a scene is seen through a view that takes all of the canvas, or a part of it.
CanvasView look(const Scene& scene, const Document& document, const View& view,
                const ScreenRect& canvas);
/// Adds to what the frame has to see of the scenes.
void add_area(std::vector<Scene::Seen>& scenes, Scene& scene, const Scene::SeenArea& area);
/// What the running command would draw, or make of objects, if the place of the pointer were
/// chosen.
void paint_preview(Frame& frame, const Overlay& overlay);
void paint_dragged_window(const Frame& frame, const Overlay& overlay);

/// The largest distance between a curve and its chords on this canvas, or at a scale.
double shown_tolerance(const Frame& frame);
double shown_tolerance(const Frame& frame, double scale);
/// At most that, and the same until the scale has doubled: for shapes that are kept.
double kept_tolerance(const Frame& frame, double scale);

}  // namespace quv::ui
