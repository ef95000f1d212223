/*
 * Holds the drawing tools that the overlays share. Lines in drawing coordinates pass through
 * `clipped`, which cuts them to the view and converts them to the screen, and then through
 * `stroke`, which picks the colour for light or dark ground. Badges bring their own background, so
 * they skip that choice.
 */
#include "ui/canvas/overlays/overlay.h"

#include <cmath>

#include "ui/canvas/sheet.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widget_notes.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {

using theme::rgb;

// In each pair, the first colour is for dark ground and the second for light.
const Ink Overlay::ink{
    .pen = {rgb(228, 232, 238, 220), rgb(32, 38, 46, 220)},
    .halo = {rgb(20, 24, 30, 140), rgb(255, 255, 255, 140)},
    .faint = {rgb(154, 163, 178, 130), rgb(84, 94, 110, 140)},
    .marker = {rgb(104, 224, 130), rgb(0, 136, 56)},
    .track = {rgb(104, 224, 130, 170), rgb(0, 136, 56, 180)},
    .hovered = {rgb(140, 200, 255, 110), rgb(30, 110, 200, 90)},
    .grip = {rgb(48, 128, 214), rgb(36, 112, 196)},
    .hot_grip = {rgb(255, 128, 96), rgb(216, 72, 40)},
    .grip_edge = {rgb(196, 222, 250), rgb(18, 52, 92)},
    .inside = {rgb(96, 164, 240), rgb(36, 104, 188)},
    .inside_fill = {rgb(64, 132, 220, 46), rgb(48, 120, 210, 40)},
    .crossing = {rgb(110, 210, 130), rgb(24, 128, 56)},
    .crossing_fill = {rgb(72, 176, 96, 42), rgb(40, 150, 72, 38)},
    .x_axis = {rgb(226, 96, 90), rgb(190, 52, 46)},
    .y_axis = {rgb(104, 200, 112), rgb(30, 130, 48)},
};

// Takes the draw list of the current ImGui window, so an overlay must be made while the window
// that it draws into is open.
Overlay::Overlay(const Frame& frame)
    : app(frame.app),
      view(frame.app.space().view),
      draw(*ImGui::GetWindowDrawList()),
      light_areas(light_areas_of(frame.app.drawing())) {}

// ImGui's `AddLine` adds half a point to both ends, so it is taken off here first. A line that
// crosses the edge of the paper is drawn in pieces, each in its own colour.
void Overlay::stroke(ImVec2 a, ImVec2 b, InkColor color, float width) const {
    const auto at = [&](float share) {
        return ImVec2{a.x + (b.x - a.x) * share - 0.5f, a.y + (b.y - a.y) * share - 0.5f};
    };
    light_areas.each_piece({a.x, a.y}, {b.x, b.y}, [&](float from, float to, bool is_light) {
        draw.AddLine(at(from), at(to), is_light ? color.on_light : color.on_dark, width);
    });
}

std::optional<std::pair<ImVec2, ImVec2>> Overlay::clipped(P a, P b) const {
    // The 20 extra pixels keep the cut ends out of sight.
    const BBox seen = view.visible().grown(view.pixels(20));
    const P way = b - a;
    double first = 0, last = 1;
    // Limits the visible part of the line to what lies between two parallel edges of the view.
    // Returns whether anything is left.
    const auto between = [&](double from, double step, double low, double high) {
        // A line parallel to these edges never crosses them, and dividing by its zero step must be
        // avoided. It is either wholly between them or wholly outside.
        if (step == 0) return from >= low && from <= high;
        // From -10 with a step of 40 and edges at 0 and 20, the shares are 0.25 and 0.75. With a
        // negative step they come in reverse order, hence the `min` and `max` below.
        const double enter = (low - from) / step, leave = (high - from) / step;
        first = std::max(first, std::min(enter, leave));
        last = std::min(last, std::max(enter, leave));
        return first <= last;
    };
    const bool shows =
        between(a.x, way.x, seen.min.x, seen.max.x) && between(a.y, way.y, seen.min.y, seen.max.y);
    if (!shows) return {};
    // An end that wasn't cut is used as it is, without a rounding error from the share.
    return {{at(first > 0 ? a + way * first : a), at(last < 1 ? a + way * last : b)}};
}

void Overlay::line(P a, P b, InkColor color, float width) const {
    if (const auto ends = clipped(a, b)) stroke(ends->first, ends->second, color, width);
}

void Overlay::dashed_line(P a, P b, InkColor color) const {
    constexpr float dash = 5, gap = 4;
    const auto ends = clipped(a, b);
    if (!ends) return;
    const ImVec2 from = ends->first, to = ends->second;
    const float length = std::hypot(to.x - from.x, to.y - from.y);
    const auto along = [&](float way) {
        const float share = std::min(way / length, 1.0f);
        return ImVec2{from.x + (to.x - from.x) * share, from.y + (to.y - from.y) * share};
    };
    // Dashes begin every 9 points, and `along` stops the last one at the end: a length of 20 gives
    // 0 to 5, 9 to 14 and 18 to 20. With a length of 0 the loop doesn't run, so `along` never
    // divides by zero.
    for (float way = 0; way < length; way += dash + gap) {
        stroke(along(way), along(way + dash), color);
    }
}

namespace {
const ImVec2 badge_margins{5, 3};
}

ScreenRect paint_badge(const Overlay& overlay, ImVec2 at, std::string_view text, bool highlighted) {
    const Size extent = text_extent(text, TextSize::Small);
    const ImVec2 size{extent.width + 2 * badge_margins.x, extent.height + 2 * badge_margins.y};
    const ScreenRect& canvas = overlay.view.canvas;
    // The left and top limits are applied last, so a label too large for the canvas keeps its
    // beginning visible. With the right edge at 800 and a width of 60, x is at most 738.
    at = {std::round(std::max(std::min(at.x, canvas.right - size.x - 2), canvas.left)),
          std::round(std::max(std::min(at.y, canvas.bottom - size.y - 2), canvas.top))};
    const ImVec2 end{at.x + size.x, at.y + size.y};
    ImDrawList& draw = overlay.draw;
    draw.AddRectFilled(at, end, highlighted ? theme::accent_fill : rgb(27, 31, 39, 235), 2);
    draw.AddRect(at, end, theme::border, 2);
    Pen().text({at.x + badge_margins.x, at.y + badge_margins.y}, text,
               highlighted ? rgb(255, 255, 255) : theme::text, TextSize::Small);
    const ScreenRect place{at.x, at.y, end.x, end.y};
    note_widget(Widget::Text, text, "", place);
    return place;
}

}  // namespace quv::ui
