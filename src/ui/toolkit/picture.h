#pragma once

#include <memory>
#include <span>
#include <string_view>
#include <vector>

#include "app/view/view.h"
#include "ui/toolkit/theme.h"

struct ImDrawList;

// Draws things for which there is no widget: a preview, the sample of a line, or a button of an
// unusual shape.
namespace quv::ui {

/// An image, with its pixels row by row from the top. It is uploaded to the GPU when it is first
/// shown.
struct Image {
    int width = 0, height = 0;
    std::vector<Rgba> pixels;
};

/// Draws in the window that is being laid out. Coordinates are in points of the screen.
class Pen {
  public:
    Pen();
    void fill(const ScreenRect& place, Rgba color, float rounding = 0) const;
    void frame(const ScreenRect& place, Rgba color, float rounding = 0) const;
    void line(ScreenPoint a, ScreenPoint b, Rgba color, float width = 1) const;
    void path(std::span<const ScreenPoint> points, Rgba color, float width = 1) const;
    /// Fills a polygon, which must be convex.
    void polygon(std::span<const ScreenPoint> corners, Rgba color) const;
    /// Draws an arc. The angles are in radians, clockwise from the right.
    void arc(ScreenPoint middle, float radius, float from, float to, Rgba color,
             float width = 1) const;
    /// Writes a text whose upper left corner is at `at`. With `upright`, the text is rotated and
    /// reads upwards from `at`.
    void text(ScreenPoint at, std::string_view written, Rgba color, TextSize size = TextSize::Body,
              bool upright = false) const;
    /// Writes a line of text into a rectangle, vertically centred. A text that is too wide ends in
    /// "…".
    void text_in(const ScreenRect& place, std::string_view written, Rgba color) const;

    void image(const ScreenRect& place, const std::shared_ptr<const Image>& shown) const;

  private:
    ImDrawList* draw_;
};

/// Cuts off everything that is drawn outside of a rectangle while this object exists.
class Clip {
  public:
    explicit Clip(const ScreenRect& place);
    ~Clip();
    Clip(const Clip&) = delete;
    Clip& operator=(const Clip&) = delete;
};

/// The options of a `Picture`, an area to draw in that can be pressed like a button.
struct PictureLook {
    bool fills = false, grows = false;  // `fills` takes the free width, `grows` the free height
    bool enabled = true;
    bool is_row = false;   // a row of a list, which the arrow keys can reach
    bool is_main = false;  // the chosen row of a list, which Enter presses
    std::string_view tooltip = {};
};
class Picture {
  public:
    Picture(std::string_view label, Size size, const PictureLook& look = {});
    bool pressed() const { return pressed_; }
    bool hovered() const { return hovered_; }
    bool held() const { return held_; }
    /// Whether the picture is in view. If not, nothing needs to be drawn.
    bool visible() const { return visible_; }
    const ScreenRect& place() const { return place_; }
    Pen pen;

  private:
    ScreenRect place_;
    bool pressed_, hovered_, held_, visible_;
};

// --- for the frame -------------------------------------------------------------

/// Frees the GPU memory of images that are no longer shown.
void forget_images();
/// Frees the GPU memory of all images, before the graphics context is closed.
void release_images();

}  // namespace quv::ui
