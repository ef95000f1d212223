#include "app/view/view.h"

#include <cmath>

namespace quv {
namespace {

constexpr double margin = 0.9;

double clamp_scale(double scale) {
    // If the scale is NaN, the comparison is false, so the result is the smallest scale.
    return scale > View::min_scale ? std::min(scale, View::max_scale) : View::min_scale;
}

double fitting_scale(const ScreenRect& room, const BBox& box) {
    return std::min(static_cast<double>(room.width()) / std::max(box.width(), 1e-6),
                    static_cast<double>(room.height()) / std::max(box.height(), 1e-6));
}

}  // namespace

BBox View::box_behind(const ScreenRect& part) const {
    return BBox::around(screen_to_world({part.left, part.top}),
                        screen_to_world({part.right, part.bottom}));
}

BBox View::visible() const { return box_behind(canvas); }

ScreenRect View::window() const {
    if (!frame) return canvas;
    const ScreenPoint middle = canvas.center();
    return {frame->left + middle.x, frame->top + middle.y, frame->right + middle.x,
            frame->bottom + middle.y};
}

ScreenRect View::free_part() const {
    // In a viewport, objects are fitted to the whole frame, even where the command line covers it.
    if (frame) return window();
    // The command line takes at most a third of the height. Otherwise a long history of messages
    // would leave only a narrow strip for the drawing.
    ScreenRect part = canvas;
    const float below = whole_canvas ? whole_canvas->bottom - canvas.bottom : 0;
    part.bottom -= std::clamp(covered - below, 0.0f, canvas.height() / 3);
    return part;
}

void View::fit(const BBox& box, double part) {
    const ScreenRect room = free_part();
    scale = clamp_scale(fitting_scale(room, box) * part);
    put(box.center(), room.center());
}

void View::put(P point, ScreenPoint place) {
    const ScreenPoint middle = canvas.center();
    center = point - P{(place.x - middle.x) / scale, (middle.y - place.y) / scale};
}

void View::look_at(P middle, double new_scale) {
    scale = clamp_scale(new_scale);
    put(middle, window().center());
}

void View::zoom_box(const BBox& box) {
    if (!box.valid() || !finite(box.center())) {
        center = View{}.center;
        scale = View{}.scale;
        return;
    }
    fit(box, margin);
}

void View::zoom_window(const BBox& box) {
    if (!box.valid() || !finite(box.center())) return;
    fit(box, 1);
}

void View::zoom_by(double factor) { zoom_at(window().center(), factor); }

void View::zoom_at(ScreenPoint fixed, double factor) {
    const P before = screen_to_world(fixed);
    scale = clamp_scale(scale * factor);
    put(before, fixed);
}

void View::pan(float right, float down) {
    center.x -= static_cast<double>(right) / scale;
    center.y += static_cast<double>(down) / scale;
}

}  // namespace quv
