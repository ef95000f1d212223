#pragma once

#include <algorithm>
#include <optional>

#include "model/point.h"

namespace quv {

/// A point on the screen, in points; y grows downwards.
struct ScreenPoint {
    float x = 0, y = 0;
    friend bool operator==(ScreenPoint, ScreenPoint) = default;
};
struct ScreenRect {
    float left = 0, top = 0, right = 800, bottom = 600;
    float width() const { return right - left; }
    float height() const { return bottom - top; }
    ScreenPoint center() const { return {(left + right) * 0.5f, (top + bottom) * 0.5f}; }
    bool contains(ScreenPoint p) const {
        return p.x >= left && p.x < right && p.y >= top && p.y < bottom;
    }
    friend bool operator==(const ScreenRect&, const ScreenRect&) = default;
};

/// Which part of a drawing the canvas shows, and how large.
struct View {
    static constexpr double min_scale = 1e-9, max_scale = 1e12;

    P center{150, 100};
    double scale = 3;  // pixels per drawing unit
    ScreenRect canvas;
    std::optional<ScreenRect> whole_canvas;  // when the model's is a tile of it
    float covered = 0;  // of the whole canvas, from below: the command line floats there
    /// Inside of a viewport its frame, measured from the middle of the canvas: only there
    /// the drawing shows.
    std::optional<ScreenRect> frame;

    ScreenPoint world_to_screen(P p) const {
        const ScreenPoint c = canvas.center();
        return {c.x + static_cast<float>((p.x - center.x) * scale),
                c.y - static_cast<float>((p.y - center.y) * scale)};
    }
    P screen_to_world(ScreenPoint p) const {
        const ScreenPoint c = canvas.center();
        return {center.x + static_cast<double>(p.x - c.x) / scale,
                center.y - static_cast<double>(p.y - c.y) / scale};
    }
    double pixels(double count) const { return count / scale; }
    BBox visible() const;
    /// The frame or, without one, the canvas.
    ScreenRect window() const;
    /// What lies behind the window.
    BBox seen() const { return box_behind(window()); }
    /// Where zooming puts what one wants to see: nothing floats over it.
    ScreenRect free_part() const;

    /// Shows a box with a margin; an empty one gives the view of a new drawing.
    void zoom_box(const BBox& box);
    /// Shows a box filling the free part; one without sense changes nothing.
    void zoom_window(const BBox& box);
    /// Shows a point in the middle of the window.
    void look_at(P middle, double new_scale);
    /// The middle of the window stays where it is.
    void zoom_by(double factor);
    /// As the wheel does: what lies under `fixed` stays there.
    void zoom_at(ScreenPoint fixed, double factor);
    void pan(float right, float down);
    /// In the place of another view, with all of its tiles.
    void stand_where(const View& other) {
        canvas = other.whole_canvas.value_or(other.canvas);
        whole_canvas.reset();
        covered = other.covered;
    }

    friend bool operator==(const View&, const View&) = default;

  private:
    BBox box_behind(const ScreenRect& part) const;
    void fit(const BBox& box, double part);
    void put(P point, ScreenPoint place);
};

}  // namespace quv
