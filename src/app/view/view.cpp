#include "app/view/view.h"

#include <cmath>

namespace quv {
namespace {

constexpr double margin = 0.9;

double clamp_scale(double scale) {
    // Written so that a value that is no number gives the smallest scale.
    return scale > View::min_scale ? std::min(scale, View::max_scale) : View::min_scale;
}

double fitting_scale(const ScreenRect& room, const BBox& box) {
    return std::min(static_cast<double>(room.width()) / std::max(box.width(), 1e-6),
                    static_cast<double>(room.height()) / std::max(box.height(), 1e-6));
}

}  // namespace

BBox View::visible() const {
    return BBox::around(screen_to_world({canvas.left, canvas.top}),
                        screen_to_world({canvas.right, canvas.bottom}));
}

ScreenRect View::free_part() const {
    // A long history of messages must not squeeze the drawing into a strip.
    ScreenRect part = canvas;
    part.bottom -= std::min(covered, canvas.height() / 3);
    return part;
}

void View::fit(const BBox& box, double part) {
    const ScreenRect room = free_part();
    scale = clamp_scale(fitting_scale(room, box) * part);
    const double above_middle = canvas.center().y - room.center().y;
    center = box.center() - P{0, above_middle / scale};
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

void View::zoom_by(double factor) { scale = clamp_scale(scale * factor); }

void View::zoom_at(ScreenPoint fixed, double factor) {
    const P before = screen_to_world(fixed);
    zoom_by(factor);
    center = center + (before - screen_to_world(fixed));
}

void View::pan(float right, float down) {
    center.x -= static_cast<double>(right) / scale;
    center.y += static_cast<double>(down) / scale;
}

}  // namespace quv
