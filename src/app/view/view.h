#pragma once

#include <algorithm>
#include <optional>

#include "model/point.h"

namespace quv {

/// A place on the screen, in points. Its y coordinate grows downwards.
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

/// The part of a drawing that the canvas shows, and its scale.
struct View {
    static constexpr double min_scale = 1e-9, max_scale = 1e12;

    P center{150, 100};
    double scale = 3;  // pixels per drawing unit
    ScreenRect canvas;
    /// The whole canvas, if `canvas` is only a tile of it.
    std::optional<ScreenRect> whole_canvas;
    /// The height of the strip that the command line covers at the bottom of the whole canvas.
    float covered = 0;
    /// The frame of the edited viewport, relative to the middle of the canvas. The model shows only
    /// inside the frame.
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
    /// Returns the frame of the edited viewport, or the canvas if no viewport is edited.
    ScreenRect window() const;
    /// Returns the part of the drawing that is visible in `window()`.
    BBox seen() const { return box_behind(window()); }
    /// Returns the part of the canvas to which zoom commands fit objects. The command line doesn't
    /// cover it.
    ScreenRect free_part() const;

    /// Fits the view to a box, with a margin. An empty box gives the view of a new drawing.
    void zoom_box(const BBox& box);
    /// Fits the view to a box, without a margin. An invalid box changes nothing.
    void zoom_window(const BBox& box);
    /// Sets the scale, and moves the view so that the point `middle` is in the middle of
    /// `window()`.
    void look_at(P middle, double new_scale);
    /// Zooms by a factor. The middle of `window()` stays where it is.
    void zoom_by(double factor);
    /// Zooms by a factor, as the mouse wheel does. The point of the drawing that is at `fixed` on
    /// the screen stays there.
    void zoom_at(ScreenPoint fixed, double factor);
    void pan(float right, float down);
    /// Gives this view the whole canvas on which the view `other` was shown until now. To be called
    /// when the user goes to another drawing, sheet or block.
    void take_canvas_of(const View& other) {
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
