#include "app/pointer/pointer.h"
#include "ui/canvas/overlays/overlay.h"

namespace quv::ui {

/// Draws a small cross on each point from which object snap tracking starts, and the rays onto
/// which the pointer snaps.
void paint_tracking(const Overlay& overlay) {
    const Cursor& cursor = *overlay.app.cursor;
    for (const P point : cursor.tracking.points()) {
        const ImVec2 at = overlay.at(point);
        overlay.stroke({at.x - 4, at.y}, {at.x + 4, at.y}, overlay.ink.marker, 1.5f);
        overlay.stroke({at.x, at.y - 4}, {at.x, at.y + 4}, overlay.ink.marker, 1.5f);
    }
    const double past = overlay.view.pixels(4000);
    for (const TrackRay& ray : cursor.point.rays) {
        const P way =
            at_angle(ray.degrees * pi / 180) * (distance(ray.from, cursor.point.at) + past);
        overlay.dashed_line(ray.from, ray.from + way, overlay.ink.track);
    }
}

}  // namespace quv::ui
