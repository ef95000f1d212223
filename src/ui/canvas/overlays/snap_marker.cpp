/*
 * Marks the current snap of the cursor in three steps: a dashed line from the point where tracking
 * started, if there is one, then the marker, then a badge with the name of the snap. `Marker`
 * holds the draw list, the middle and the color, so that each snap mode is only a few strokes
 * given as offsets from the middle. These offsets are in screen points with y upwards, and `at`
 * turns them into positions on the screen.
 */
#include <cmath>

#include "app/pointer/pointer.h"
#include "ui/canvas/overlays/overlay.h"

// Draws the marker of an object snap at the point to which the pointer snaps. Each snap mode has a
// marker of its own.
namespace quv::ui {
namespace {

class Marker {
  public:
    Marker(const Overlay& overlay, ImVec2 middle)
        : draw_(overlay.draw), middle_(middle), color_(overlay.shade(overlay.ink.marker, middle)) {}

    void draw(SnapKind kind) const {
        switch (kind) {
            case SnapKind::Endpoint:
                return chain({{-r, -r}, {r, -r}, {r, r}, {-r, r}}, true);
            case SnapKind::Midpoint:
                return chain({{-r - 1, -r + 1}, {r + 1, -r + 1}, {0, r + 1}}, true);
            case SnapKind::Center:
                return circle(r);
            case SnapKind::GeometricCenter:
                circle(r);
                return dot({0, 0});
            case SnapKind::Intersection:
                return cross(r);
            case SnapKind::ApparentIntersection:
                // The cross reaches 5 points and the square 6, so the arms stop short of the
                // corners.
                cross(r - 1);
                return chain({{-r, -r}, {r, -r}, {r, r}, {-r, r}}, true);
            case SnapKind::Quadrant:
                return chain({{0, -r - 1}, {r + 1, 0}, {0, r + 1}, {-r - 1, 0}}, true);
            case SnapKind::Node:
                circle(r);
                // The arms reach 4.2 points along x and y, which is about 5.9 along the diagonal,
                // so they end on the circle of radius 6.
                return cross(r * 0.7f);
            case SnapKind::Insertion:
                return chain({{-r, 0}, {-r, r}, {1, r}, {1, 1}, {r, 1}, {r, -r}, {-1, -r}, {-1, 0}},
                             true);
            case SnapKind::Perpendicular:
                chain({{-r, r}, {-r, -r}, {r, -r}}, false);
                return chain({{-r, 0}, {0, 0}, {0, -r}}, false);
            case SnapKind::Tangent:
                circle(r - 1.5f);
                return chain({{-r, r}, {r, r}}, false);
            case SnapKind::Nearest:
                // The order of the points makes an hourglass: top edge, diagonal, bottom edge, and
                // the closing line is the second diagonal.
                return chain({{-r, r}, {r, r}, {-r, -r}, {r, -r}}, true);
            case SnapKind::Extension:
                for (const float x : {-r, 0.0f, r}) dot({x, 0});
                return;
            case SnapKind::Parallel:
                chain({{-r, -r}, {r - 3, r}}, false);
                return chain({{-r + 3, -r}, {r, r}}, false);
            case SnapKind::Grid:
            case SnapKind::None:
                return;
        }
    }

  private:
    static constexpr float r = 6, width = 1.8f;

    // Screen coordinates grow downwards, so y is subtracted: with the middle at (100, 100), the
    // offset {-6, 6} gives (94, 94), up and to the left.
    ImVec2 at(ImVec2 p) const { return {middle_.x + p.x, middle_.y - p.y}; }
    void chain(std::initializer_list<ImVec2> points, bool closed) const {
        for (const ImVec2 p : points) draw_.PathLineTo(at(p));
        // Stroking also empties the path of the draw list, so the next chain doesn't continue from
        // this one.
        draw_.PathStroke(color_, closed ? ImDrawFlags_Closed : 0, width);
    }
    void circle(float radius) const { draw_.AddCircle(middle_, radius, color_, 24, width); }
    void dot(ImVec2 p) const { draw_.AddCircleFilled(at(p), 1.8f, color_, 10); }
    void cross(float reach) const {
        chain({{-reach, -reach}, {reach, reach}}, false);
        chain({{-reach, reach}, {reach, -reach}}, false);
    }

    ImDrawList& draw_;
    ImVec2 middle_;
    ImU32 color_;
};

}  // namespace

void paint_snap_marker(const Overlay& overlay) {
    const CursorPoint& point = overlay.app.cursor->point;
    if (!point.snapped_to_object()) return;
    if (point.from) overlay.dashed_line(*point.from, point.at, overlay.ink.track);
    const ImVec2 at = overlay.at(point.at);
    Marker(overlay, at).draw(point.snap);
    // The label stands above the horizontal line of the crosshair. Dynamic input stands below it.
    paint_badge(overlay, {at.x + 13, at.y - 30}, snap_label(point.snap));
}

}  // namespace quv::ui
