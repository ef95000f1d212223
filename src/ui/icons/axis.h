#pragma once

#include <vector>

namespace quv::icons {

/// Moves the vertical edges of an icon to whole pixels, or the horizontal ones. Without that, small
/// icons look blurred.
///
/// An example: an icon of 24 units is shown 16 pixels wide, and has a vertical line at 6 units. The
/// middle of the line is at 4 pixels. If the line is 1 pixel wide, it would cover the halves of two
/// pixels, and look like a grey band. So its middle moves to 3.5 or 4.5 pixels.
///
/// Which of both is better depends on the other edges, so all combinations are compared. Points
/// between two edges are moved in proportion.
class Axis {
  public:
    /// Adds an edge at the position `at`, in 24ths of the icon's width. The edge is a line that is
    /// `pen` pixels wide. If `pen` is 0, it is the border of a filled shape.
    void add(float at, int pen);
    /// Chooses the position in pixels of each edge that was added. Must be called after the last
    /// `add`.
    void settle(float pixels_per_unit);
    /// Converts a position from 24ths of the icon's width to pixels.
    float operator()(float at) const;

    struct Edge {
        float at;  // position in 24ths of the icon's width
        int pen;
        float wanted = 0, chosen = 0;  // position in pixels: exact, and rounded
    };

  private:
    std::vector<Edge> edges_;
    float scale_ = 1;
};

}  // namespace quv::icons
