#include <imgui.h>

#include <algorithm>
#include <cmath>

#include "app/pointer/pointer.h"
#include "app/sheets/viewport_editing.h"
#include "ui/canvas/canvas.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"

// Handles the main mouse button on the canvas. A command gets its point or object as soon as the
// button is pressed, so it keeps pace with fast clicks. A selection is made when the button is
// released, since the user may drag a selection window first.
namespace quv::ui {
namespace {

using On = CanvasState::Press::On;

bool shift_is_held() { return held_keys().shift; }

/// How far the pointer may move between press and release, in screen points. Up to `still`, the
/// pointer counts as not moved. Up to `longest_click`, the press still counts as a click, unless
/// the short drag has had a result: a selection window that has caught an object, or a grip that
/// has snapped to one.
constexpr float longest_click = 10, still = 2;

float way_from(const CanvasState::Press& press, ScreenPoint to) {
    return std::hypot(to.x - press.at.x, to.y - press.at.y);
}

void hold(Frame& frame, ScreenPoint at, On on) {
    const Space& space = frame.app.space();
    frame.ui.canvas->press = {at, space.view.screen_to_world(at), space.serial, on};
}

void press_on_drawing(Frame& frame, ScreenPoint at, bool again) {
    App& app = frame.app;
    if (again && !app.active) {
        const bool on_object = pointer::edit_object(app);
        if (app.active) return;
        const auto place = pointer::in_drawing(app);
        if (!on_object && place && sheets::enter_or_leave_viewport(app, *place)) return;
    }
    // The first click of a double click has selected the object. Its grips have appeared under the
    // pointer only now, so the second click isn't meant for them.
    const bool on_grip = !again && !shift_is_held() && pointer::take_grip(app);
    hold(frame, at, on_grip ? On::Grip : On::Drawing);
}

void press(Frame& frame, const CanvasPointer& pointer) {
    App& app = frame.app;
    bool& is_answered = frame.ui.canvas->press_is_answered;
    const bool again = pointer.presses > 1, list_is_open = app.cursor->cycling.has_value();
    if (again && (is_answered || list_is_open)) return;
    // A double click edits the object under the pointer. If the first click has taken a grip of the
    // object, the grip is released.
    if (again && pointer::holds_grip(app)) app.cancel();
    const bool selects = pointer::task(app) == PointerTask::Select;
    is_answered = again || list_is_open || !selects;
    if (list_is_open) return app.cursor->cycling.reset();  // a click beside the list closes it
    if (selects) return press_on_drawing(frame, *pointer.at, again);
    pointer::click(app, shift_is_held());
    if (pointer::drags_window(app)) hold(frame, *pointer.at, On::Corner);
}

/// Selects the objects in the dragged window. If the window is small and empty, selects the object
/// under its first corner, as a click does.
void select(App& app, const CanvasState::Press& press, ScreenPoint at) {
    const float way = way_from(press, at);
    const P corner = app.space().view.screen_to_world(at);
    if (way > still && pointer::select_in_window(app, press.in_drawing, corner, shift_is_held()))
        return;
    if (way > longest_click) return;
    const auto now = std::exchange(app.cursor->pointer, press.at);
    pointer::click(app, shift_is_held());
    app.cursor->pointer = now;
}

void let_go(Frame& frame, const CanvasState::Press& press) {
    App& app = frame.app;
    const ScreenPoint at = frame.toolkit.pointer();
    const float way = way_from(press, at);
    if (press.on == On::Drawing) {
        if (app.cursor->task == PointerTask::Select) select(app, press, at);
        return;
    }
    // If the pointer has moved far, the user has dragged the corner or grip to its new place.
    // Otherwise, the user has only clicked the corner or grip. It then follows the pointer until
    // another click sets it down.
    const P place = app.space().view.screen_to_world(at);
    if (press.on == On::Corner) {
        if (way > longest_click) pointer::end_window(app, place);
    } else if (way > longest_click || (way > still && pointer::grip_has_snapped(app))) {
        pointer::set_down(app, place);
    }
}

bool is_lost_release(const platform::Event& event) {
    const auto* button = std::get_if<platform::PointerButton>(&event);
    return button && button->is_lost;
}

/// Ends a press without a release: the window was not told where the button was released. A grip
/// that was being dragged goes back to its place.
void drop(Frame& frame, const CanvasState::Press& press) {
    if (press.on == On::Grip) frame.app.cancel();
}

}  // namespace

void click_on_canvas(Frame& frame, const CanvasPointer& pointer) {
    std::optional<CanvasState::Press>& held = frame.ui.canvas->press;
    if (frame.ui.panning(frame.app)) return held.reset();
    if (pointer.presses > 0) press(frame, pointer);
    // The user may have changed to another drawing or layout with a key while the button was held.
    if (held && held->space != frame.app.space().serial) held.reset();
    if (!held || ImGui::IsMouseDown(ImGuiMouseButton_Left)) return;
    const CanvasState::Press done = *std::exchange(held, {});
    std::ranges::any_of(frame.events, is_lost_release) ? drop(frame, done) : let_go(frame, done);
}

void paint_dragged_window(const Frame& frame, const Overlay& overlay) {
    const auto& press = frame.ui.canvas->press;
    const ScreenPoint at = frame.toolkit.pointer();
    if (!press || press->on != On::Drawing || way_from(*press, at) <= still) return;
    paint_selection_window(overlay, press->in_drawing, overlay.view.screen_to_world(at));
}

}  // namespace quv::ui
