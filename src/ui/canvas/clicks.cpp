#include <imgui.h>

#include <algorithm>
#include <cmath>

#include "app/pointer/pointer.h"
#include "app/sheets/viewport_editing.h"
#include "ui/canvas/canvas.h"
#include "ui/toolkit/toolkit.h"

// The main button on the canvas. Points and objects reach a command when the
// button goes down, so that drawing keeps pace with the hand; a selection waits
// until it is let go, since a window may be dragged first.
namespace quv::ui {
namespace {

using On = CanvasState::Press::On;

bool shift_is_held() { return ImGui::GetIO().KeyShift; }

/// Whether the button was moved far enough that a window is meant.
bool is_dragged(const CanvasState::Press& press, ScreenPoint to) {
    // A corner may be clicked as well, by a hand that isn't quite still.
    const float slack = press.on == On::Corner ? 10 : 2;
    return std::hypot(to.x - press.at.x, to.y - press.at.y) > slack;
}

void press(Frame& frame, const CanvasPointer& pointer) {
    App& app = frame.app;
    if (std::exchange(app.cursor->cycling, {})) return;  // a click beside the list closes it
    const ScreenPoint at = *pointer.at;
    const auto hold = [&](On on) {
        const Space& space = app.space();
        frame.ui.canvas->press = {at, space.view.screen_to_world(at), space.serial, on};
    };
    if (app.cursor->task != PointerTask::Select) {
        pointer::click(app, shift_is_held());
        if (pointer::drags_window(app)) hold(On::Corner);
        return;
    }
    if (pointer.twice && !app.active) {
        const bool on_object = pointer::edit_object(app);
        if (app.active) return;
        const auto at = pointer::in_drawing(app);
        if (!on_object && at && sheets::enter_or_leave_viewport(app, *at)) return;
    }
    // The first click of two has just brought the grips up.
    const bool on_grip = !pointer.twice && !shift_is_held() && pointer::take_grip(app);
    hold(on_grip ? On::Grip : On::Drawing);
}

void let_go(Frame& frame, const CanvasState::Press& press) {
    App& app = frame.app;
    const ScreenPoint at = frame.toolkit.pointer();
    const P in_drawing = app.space().view.screen_to_world(at);
    const bool dragged = is_dragged(press, at);
    if (press.on == On::Corner && dragged) return pointer::end_window(app, in_drawing);
    // A grip can be dragged to its new place, or clicked and then set down.
    if (press.on == On::Grip && dragged) return pointer::set_down(app, in_drawing);
    if (press.on != On::Drawing || app.cursor->task != PointerTask::Select) return;
    if (dragged) {
        pointer::select_in_window(app, press.in_drawing, in_drawing, shift_is_held());
    } else {
        pointer::click(app, shift_is_held());
    }
}

bool is_lost_release(const platform::Event& event) {
    const auto* button = std::get_if<platform::PointerButton>(&event);
    return button && button->is_lost;
}

/// Nobody knows where the button was let go.
void drop(Frame& frame, const CanvasState::Press& press) {
    if (press.on == On::Grip) frame.app.cancel();
}

}  // namespace

void click_on_canvas(Frame& frame, const CanvasPointer& pointer) {
    std::optional<CanvasState::Press>& held = frame.ui.canvas->press;
    if (frame.ui.panning(frame.app)) return held.reset();
    if (pointer.pressed) press(frame, pointer);
    // By a key another drawing or sheet may have come under the pointer.
    if (held && held->space != frame.app.space().serial) held.reset();
    if (!held || ImGui::IsMouseDown(ImGuiMouseButton_Left)) return;
    const CanvasState::Press done = *std::exchange(held, {});
    std::ranges::any_of(frame.events, is_lost_release) ? drop(frame, done) : let_go(frame, done);
}

void paint_dragged_window(const Frame& frame, const Overlay& overlay) {
    const auto& press = frame.ui.canvas->press;
    const ScreenPoint at = frame.toolkit.pointer();
    if (!press || press->on != On::Drawing || !is_dragged(*press, at)) return;
    paint_selection_window(overlay, press->in_drawing, overlay.view.screen_to_world(at));
}

}  // namespace quv::ui
