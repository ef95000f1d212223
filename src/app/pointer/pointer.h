#pragma once

#include <optional>
#include <vector>

#include "app/pointer/cursor.h"
#include "app/pointer/grips.h"
#include "display/scene/block_contents.h"

namespace quv {

class App;

/// What a click with the main mouse button does on the canvas. This depends on the prompt of the
/// running command.
enum class PointerTask : std::uint8_t {
    Select,      // picks and windows change the selection
    PickObject,  // the command gets the object under the pointer
    GivePoint    // the command gets the point under the pointer, after object snap and the like
};

/// The list of objects that opens when several lie under a click. The user chooses one of them.
struct SelectionCycling {
    std::vector<EntityIndex> candidates;  // objects under the click, the nearest first
    ScreenPoint opened_at;
    P at;
    PointerTask task = PointerTask::Select;
    bool shift = false;
    /// The object that the pointer or the arrow keys have highlighted in the list of candidates.
    std::optional<EntityIndex> hovered;
    bool opens = true;
};

/// The pointer on the canvas, and what a click would do now.
struct Cursor {
    std::optional<ScreenPoint> pointer;  // nothing if the pointer is not over the canvas
    bool pan_mode = false;               // whether dragging moves the view
    /// The place of the pointer itself, before object snap and the like. Only set while a click
    /// answers a prompt.
    std::optional<P> clicked;
    std::optional<SelectionCycling> cycling;

    PointerTask task = PointerTask::Select;
    CursorPoint point;
    std::optional<EntityIndex> hovered;  // object that a click would pick
    std::optional<Grip> grip;            // grip that a click would take
    TrackingState tracking;
    Grips grips;

    /// Everything that determines `task`, `point`, `hovered` and `grip`. These are found again only
    /// when one of the values below has changed.
    struct Asked {
        PointerTask task = PointerTask::Select;
        CursorQuestion question;
        KindFilter filter = 0;
        Space::Moment moment;
        std::vector<PickRule> rules;
        friend bool operator==(const Asked&, const Asked&) = default;
    };
    std::optional<Asked> asked;
    BlockContents blocks;
};

// The functions that carry out what the pointer does on the canvas.
namespace pointer {

/// Finds out which point or object a click would give. Called in each frame. Returns the number of
/// seconds after which the result may change even if the pointer rests; nothing if it won't change.
std::optional<double> follow(App& app);
PointerTask task(const App& app);
/// Returns the object snap modes that make sense for the point that a prompt asks for.
SnapModes possible_snaps(const Prompt& prompt);
/// Whether the Tab key can lock a typed length for the point that a prompt asks for. If the point
/// is the corner of a rectangle, the length is the width of the rectangle.
bool tab_fixes_length(const Prompt& prompt);
/// Returns the rules for the object that the prompt asks for; none if it asks for a point.
std::vector<PickRule> wanted_object(const App& app);
/// Returns the place in the drawing that is under the pointer; nothing if the pointer is not over
/// the canvas.
std::optional<P> in_drawing(const App& app);
/// Returns the point that a click would give now; nothing if no point is asked for.
std::optional<P> leads_to(App& app);

/// Carries out a click with the main mouse button.
void click(App& app, bool shift);
/// Carries out the release of the mouse button after the user has dragged a grip, or the second
/// corner of a window, to the point `at`. The pointer may have left the canvas.
void set_down(App& app, P at);
/// Whether the command waits for the second corner of a window, which the user may drag.
bool drags_window(const App& app);
/// Gives the command the second corner of a window after the user has dragged it.
void end_window(App& app, P corner);
/// Selects the object under the pointer and its groups, before a right click opens the menu. If the
/// object is selected already, the selection stays.
void select_for_menu(App& app);
/// Carries out a double click: starts the command that edits the object under the pointer. Returns
/// whether there is an object.
bool edit_object(App& app);
/// Starts the command that edits an object, such as TEXTEDIT for a text. `at` is the place of the
/// click, which tells the cell of a table.
void edit_object(App& app, EntityIndex index, P at);
/// Starts to move the grip under the pointer. Returns whether there is one.
bool take_grip(App& app);
/// Whether a grip is being moved.
bool holds_grip(const App& app);
/// Whether the grip that is being moved has snapped to a point of an object, and not to its old
/// place.
bool grip_has_snapped(const App& app);
/// Selects the objects in a window with the corners `from` and `to`. If `to` is on the left, also
/// selects objects that are partly inside. Returns whether there are any.
bool select_in_window(App& app, P from, P to, bool shift);
/// Picks the object that the user has chosen from the list of objects under a click.
void choose_cycled(App& app, EntityIndex chosen);

}  // namespace pointer
}  // namespace quv
