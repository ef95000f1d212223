#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "model/geom_kinds.h"
#include "model/geometry/box_index.h"
#include "model/geometry/path.h"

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

/// Finds these shares for areas that the window of a STRETCH cuts. Areas know only corners and
/// chords: the corners go with outlines that are stretched, and the chords of a curve that the
/// window cuts with the whole curve.
class AreaCorners {
  public:
    explicit AreaCorners(const BBox& window) : window_(window) {}
    /// The outlines that come afterwards go on filling in the shares.
    void add(const Geom& area, CornerShares& shares);
    /// Any object but an area, with the box of what it shows, and whether part of it moves.
    void follow(const Geom& outline, const BBox& box, bool moves);
    /// A text moves whole, and so does the place that a hatch leaves free for it.
    void follow_text(const std::vector<P>& outline, const BBox& box, bool moves);
    /// An object that can't move, as it is locked.
    void keep(const Geom& outline, const BBox& box);
    /// After all others.
    void finish();

  private:
    struct Corner {
        P at;
        std::array<P, 2> neighbors;
        P* share;
        std::size_t first, count;  // of its outline
        bool goes_along;           // with any outline that moves
        bool is_settled = false;
        bool is_met = false;            // by any outline
        bool is_led = false;            // by a wall that moves
        std::array<bool, 2> held = {};  // sides along which something stays

        /// What is moved out of the corner of a room leaves the floor there.
        bool stays() const { return held[0] && held[1] && !is_led; }

        void settle(P whole_share) {
            *share = whole_share;
            is_settled = true;
            goes_along = false;
        }
    };

    std::vector<Corner*> corners_near(const BBox& box);
    void meet(std::span<Corner* const> near, const Path& outline, const BBox& box, bool moves);

    BBox window_;
    std::vector<Corner> corners_;
    BoxIndex places_;
};

}  // namespace quv::commands
