#pragma once

#include <vector>

namespace quv::icons {

/// One direction of an icon: where its edges come to stand on whole pixels, and
/// everything else between them.
class Axis {
  public:
    /// An upright or level line, `pen` pixels wide, or the edge of a filled shape
    /// (0), at a place in units.
    void add(float at, int pen);
    /// Once all are known.
    void settle(float pixels_per_unit);
    /// From units to pixels.
    float operator()(float at) const;

    struct Edge {
        float at;  // units
        int pen;
        float wanted = 0, chosen = 0;  // pixels
    };

  private:
    std::vector<Edge> edges_;
    float scale_ = 1;
};

}  // namespace quv::icons
