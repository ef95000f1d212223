#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "app/view/view.h"
#include "ui/toolkit/theme.h"

struct ImDrawList;

// What no widget shows: a preview, the sample of a line, a button of a shape of its
// own.
namespace quv::ui {

/// A picture made of pixels, row by row from the top. Each one that is shown goes to
/// the GPU once.
struct Image {
    int width = 0, height = 0;
    std::vector<Rgba> pixels;
};

/// Draws on the window that is laid out, in points of the screen.
class Pen {
  public:
    Pen();
    void fill(const ScreenRect& place, Rgba color, float rounding = 0) const;
    void frame(const ScreenRect& place, Rgba color, float rounding = 0) const;
    void line(ScreenPoint a, ScreenPoint b, Rgba color, float width = 1) const;
    void path(std::span<const ScreenPoint> points, Rgba color, float width = 1) const;
    /// Convex.
    void polygon(std::span<const ScreenPoint> corners, Rgba color) const;
    /// Angles in radians, clockwise from the right.
    void arc(ScreenPoint middle, float radius, float from, float to, Rgba color,
             float width = 1) const;
    /// Its upper left corner stands there; `upright` reads upwards from there.
    void text(ScreenPoint at, std::string_view written, Rgba color, TextSize size = TextSize::Body,
              bool upright = false) const;
    /// In the middle of a place, ending in "…" where that does.
    void text_in(const ScreenRect& place, std::string_view written, Rgba color) const;

    void image(const ScreenRect& place, const std::shared_ptr<const Image>& shown) const;

  private:
    ImDrawList* draw_;
};

/// What is drawn meanwhile ends at the edges of this place.
class Clip {
  public:
    explicit Clip(const ScreenRect& place);
    ~Clip();
    Clip(const Clip&) = delete;
    Clip& operator=(const Clip&) = delete;
};

/// A place to draw in, which can be pressed like a button.
struct PictureLook {
    bool fills = false, grows = false;  // takes the width and the height that others leave
    bool enabled = true;
    bool is_row = false;   // of a list, through which the arrows lead
    bool is_main = false;  // the row that Enter presses, as the main button of a dialog
    std::string_view tooltip = {};
};
class Picture {
  public:
    Picture(std::string_view label, Size size, const PictureLook& look = {});
    bool pressed() const { return pressed_; }
    bool hovered() const { return hovered_; }
    bool held() const { return held_; }
    /// Out of sight there is nothing to draw.
    bool visible() const { return visible_; }
    const ScreenRect& place() const { return place_; }
    Pen pen;

  private:
    ScreenRect place_;
    bool pressed_, hovered_, held_, visible_;
};

// --- for the frame -------------------------------------------------------------

/// Gives back the memory of images that are no longer shown.
void forget_images();
/// All of them, before the window closes.
void release_images();

}  // namespace quv::ui
