#pragma once

#include <optional>
#include <vector>

#include "app/pointer/cursor.h"
#include "app/pointer/grips.h"
#include "display/scene/block_contents.h"

namespace quv {

class App;

/// What the main button does on the canvas; the kind of the prompt decides.
enum class PointerTask : std::uint8_t {
    Select,      // picks and windows change the selection
    PickObject,  // the command gets the object under the pointer
    GivePoint    // the command gets the point to which the pointer leads
};

/// Several objects lie under a click: the user chooses one from a list.
struct SelectionCycling {
    std::vector<EntityIndex> candidates;  // the nearest first
    ScreenPoint opened_at;
    P at;
    PointerTask task = PointerTask::Select;
    bool shift = false;
    std::optional<EntityIndex> hovered;  // in the row under the pointer, or to which keys have led
    bool opens = true;
};

/// The pointer, and where it leads in the present frame.
struct Cursor {
    std::optional<ScreenPoint> pointer;  // over the canvas
    bool pan_mode = false;               // it drags the drawing
    std::optional<P> clicked;            // where the pointer itself is while its click answers
    std::optional<SelectionCycling> cycling;

    PointerTask task = PointerTask::Select;
    CursorPoint point;
    std::optional<EntityIndex> hovered;  // what a click would pick
    std::optional<Grip> grip;            // or stretch, without Shift
    TrackingState tracking;
    Grips grips;

    /// What the answers above were found for: they are looked for anew only when
    /// something of it has changed.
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

// What the pointer does on the canvas.
namespace pointer {

/// Finds once a frame where the pointer leads. After how many seconds that may change
/// although nothing moves.
std::optional<double> follow(App& app);
PointerTask task(const App& app);
/// Object snaps that mean something on the way to where a prompt's click leads.
SnapModes possible_snaps(const Prompt& prompt);
/// Whether Tab fixes a length there, or the width of a rectangle.
bool tab_fixes_length(const Prompt& prompt);
/// The rules of the prompt when it asks for an object.
std::vector<PickRule> wanted_object(const App& app);
std::optional<P> in_drawing(const App& app);
/// The point that a click would give now, as the canvas shows it.
std::optional<P> leads_to(App& app);

/// A click of the main button.
void click(App& app, bool shift);
/// The main button is let go there after something was dragged, perhaps beside the canvas.
void set_down(App& app, P at);
/// Whether the command waits for the other corner of a window, which may be dragged.
bool drags_window(const App& app);
/// That corner is set down.
void end_window(App& app, P corner);
/// A right click: an object that isn't selected yet becomes the selection, with its groups.
void select_for_menu(App& app);
/// A double click: starts the command that edits this kind of object. Whether one lies
/// there.
bool edit_object(App& app);
/// The same for an object that is known. `at` says which part of it.
void edit_object(App& app, EntityIndex index, P at);
/// Begins to move the grip under the pointer; whether there is one.
bool take_grip(App& app);
/// Until it is set down.
bool holds_grip(const App& app);
/// To a point of an object, away from where it was.
bool grip_has_snapped(const App& app);
/// Dragged to the left the window also takes what it only touches. Whether it has found anything.
bool select_in_window(App& app, P from, P to, bool shift);
/// Of several objects under a click the user has chosen this one.
void choose_cycled(App& app, EntityIndex chosen);

}  // namespace pointer
}  // namespace quv
