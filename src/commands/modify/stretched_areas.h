#pragma once

#include <optional>
#include <span>
#include <vector>

#include "model/geometry/path.h"

namespace quv::commands {

/// Whether an object holds outlines that others have drawn, as hatches and covers do.
bool is_area(const Geom& geom);

/// By how much of the way each corner of an area moves, outline after outline. As complex numbers
/// these shares also turn, so that a bent side keeps its bulge.
using CornerShares = std::vector<std::vector<P>>;
/// Nothing when no corner moves.
std::optional<Geom> with_moved_corners(const Geom& area, const CornerShares& shares, P way);

/// The curves that the window of a STRETCH cuts. Areas know only the chords of their outlines,
/// and these go with the whole curve, wherever the window ends.
class CutCurves {
  public:
    explicit CutCurves(const BBox& window) : window_(window) {}
    void add(const Geom& geom);
    CornerShares shares(const Geom& area) const;

  private:
    struct Curve {
        Path course;
        bool first_moves = false, last_moves = false;
        bool keeps_bulge = false;
        BBox box = {};
        double near = 0;
    };
    void add(Curve curve);
    std::vector<P> shares(std::span<const P> outline) const;
    static std::optional<P> share(const Curve& curve, P corner);

    BBox window_;
    std::vector<Curve> curves_;
};

}  // namespace quv::commands
