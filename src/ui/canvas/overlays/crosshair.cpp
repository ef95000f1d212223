#include <cmath>

#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "model/settings.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {
namespace {

constexpr float arm = 46, box = 5;

/// Draws the two lines of the crosshair. In isometric drafting they have the directions of the
/// current isoplane.
void cross(const Overlay& overlay, ImVec2 middle, float gap, InkColor color, float width) {
    const bool isometric = overlay.app.aids->isometric;
    const DraftingAxes axes =
        isometric
            ? DraftingAxes::of_isoplane(setting::text(overlay.app.space().doc.settings, "isoplane"))
            : DraftingAxes{.first = 0, .second = 90};
    for (const double degrees : {axes.first, axes.second}) {
        const P along = at_angle(degrees * pi / 180);
        const float x = static_cast<float>(along.x), y = -static_cast<float>(along.y);
        for (const float side : {-1.0f, 1.0f}) {
            overlay.stroke({middle.x + x * gap * side, middle.y + y * gap * side},
                           {middle.x + x * arm * side, middle.y + y * arm * side}, color, width);
        }
    }
}

}  // namespace

/// Draws the cursor of the canvas. The cursor is two crossed lines if the next click gives a point,
/// and a small box if the click picks an object. While no command runs, both are drawn.
void paint_crosshair(const Overlay& overlay) {
    const App& app = overlay.app;
    const bool picks = app.cursor->task != PointerTask::GivePoint;
    ImVec2 at{app.cursor->pointer->x, app.cursor->pointer->y};
    if (app.cursor->point.snap == SnapKind::Grid) at = overlay.at(app.cursor->point.at);
    at = {std::floor(at.x) + 0.5f, std::floor(at.y) + 0.5f};
    const auto draw = [&](InkColor color, float width) {
        if (!app.active || !picks) cross(overlay, at, picks ? box : 0, color, width);
        if (!picks) return;
        overlay.draw.AddRect({at.x - box - 0.5f, at.y - box - 0.5f},
                             {at.x + box + 0.5f, at.y + box + 0.5f}, overlay.shade(color, at), 0, 0,
                             width);
    };
    draw(overlay.ink.halo, 3);
    draw(overlay.ink.pen, 1);
}

}  // namespace quv::ui
