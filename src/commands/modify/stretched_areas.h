#pragma once

#include <optional>
#include <vector>

#include "display/scene/box_index.h"
#include "model/geometry/path.h"
#include "model/geometry/segment_boxes.h"

namespace quv::commands {

/// Whether an object holds outlines that others have drawn, as hatches and covers do.
bool is_area(const Geom& geom);
/// Closed, without repeating the first point.
std::vector<std::vector<P>> outlines_of(const Geom& area);

/// By how much of the way each corner of an area moves, outline after outline. As complex numbers
/// these shares also turn, so that a bent side keeps its bulge.
using CornerShares = std::vector<std::vector<P>>;
/// Nothing when no corner moves.
std::optional<Geom> with_moved_corners(const Geom& area, const CornerShares& shares, P way);

/// What the window of a STRETCH has found around areas. These know only corners and chords: the
/// corners go with outlines that are stretched, and the chords of a curve that the window cuts
/// with the whole curve.
class Outlines {
  public:
    explicit Outlines(const BBox& window) : window_(window) {}
    /// Any object but an area, with the box of what it shows, and whether part of it moves.
    void add(const Geom& geom, const BBox& box, bool moves);
    CornerShares shares(const Geom& area) const;

  private:
    struct Course {
        Path path;  // none in a block reference, which moves whole
        path::SegmentBoxes segments;
        BBox box;
        double near;

        bool passes(P place) const;
    };
    struct CutCurve {
        Course course;
        bool first_moves = false, last_moves = false;
        bool keeps_bulge = false;

        std::optional<P> share(P corner) const;
    };
    static Course course(Path path, const BBox& box);

    BBox window_;
    std::vector<Course> moving_;
    BoxIndex moving_places_;  // there may be a town of them
    std::vector<CutCurve> curves_;
};

}  // namespace quv::commands
