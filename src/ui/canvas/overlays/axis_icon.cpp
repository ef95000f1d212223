#include "app/interface/interface_options.h"
#include "ui/canvas/overlays/overlay.h"
#include "ui/command_line/command_line.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {

/// Draws the axis icon: two small arrows that show the directions of x and y. The icon lies at the
/// lower left of the canvas. If the command line would cover the icon there, it lies above the
/// command line.
void paint_axis_icon(const Overlay& overlay, const ScreenRect& cover) {
    constexpr float length = 34, tip = 4;
    const ScreenRect& canvas = overlay.view.canvas;
    if (!overlay.app.interface->axis_icon || canvas.width() < 200) return;
    ImVec2 corner{canvas.left + 22.5f, canvas.bottom - 22.5f};
    const float right = corner.x + length + 16;
    if (right > cover.left && corner.x < cover.right) {
        corner.y = std::min(corner.y, cover.top - 22.5f);
    }
    const float size = text_extent("X", TextSize::Small).height;
    if (corner.y - length - size - 5 < canvas.top + room_for_viewport_label) return;
    const Ink& ink = overlay.ink;
    ImDrawList& draw = overlay.draw;

    const ImVec2 x{corner.x + length, corner.y}, y{corner.x, corner.y - length};
    overlay.stroke(corner, x, ink.x_axis, 1.5f);
    draw.AddTriangleFilled({x.x + tip, x.y}, {x.x - tip, x.y - tip}, {x.x - tip, x.y + tip},
                           overlay.shade(ink.x_axis, x));
    Pen().text({x.x + 7, x.y - size / 2}, "X", overlay.shade(ink.x_axis, x), TextSize::Small);
    overlay.stroke(corner, y, ink.y_axis, 1.5f);
    draw.AddTriangleFilled({y.x, y.y - tip}, {y.x + tip, y.y + tip}, {y.x - tip, y.y + tip},
                           overlay.shade(ink.y_axis, y));
    Pen().text({y.x - 3, y.y - size - 5}, "Y", overlay.shade(ink.y_axis, y), TextSize::Small);
    draw.AddRect({corner.x - 2.5f, corner.y - 2.5f}, {corner.x + 2.5f, corner.y + 2.5f},
                 overlay.shade(ink.faint, corner));
}

}  // namespace quv::ui
