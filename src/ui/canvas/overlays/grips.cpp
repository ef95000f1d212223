/*
 * Draws grips as filled squares with an edge, at the same size on screen at any zoom.
 */
#include <cmath>

#include "app/pointer/pointer.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {

void paint_grips(const Overlay& overlay, const std::vector<Grip>& grips) {
    constexpr float half = 4.5f;
    for (const Grip& grip : grips) {
        const ImVec2 exact = overlay.at(grip.at);
        if (!overlay.view.canvas.contains({exact.x, exact.y})) continue;
        // Centres the square on half a point, so that its edges fall on whole ones: 100.7 becomes
        // 100.5, and the square reaches from 96 to 105.
        const ImVec2 at{std::floor(exact.x) + 0.5f, std::floor(exact.y) + 0.5f};
        const ImVec2 from{at.x - half, at.y - half}, to{at.x + half, at.y + half};
        const bool hot = overlay.app.cursor->grip == grip;
        const InkColor fill = hot ? overlay.ink.hot_grip : overlay.ink.grip;
        overlay.draw.AddRectFilled(from, to, overlay.shade(fill, at));
        overlay.draw.AddRect(from, to, overlay.shade(overlay.ink.grip_edge, at));
    }
}

}  // namespace quv::ui
