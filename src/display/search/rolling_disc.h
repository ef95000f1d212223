#pragma once

#include <optional>
#include <utility>

#include "display/search/lines.h"

namespace quv::hatch {

/// Where a disc touches a line, with the line at its right.
struct Touch {
    /// In the direction in which it rolls; without length where it turns about an end.
    Segment along;
    P at;
    P free;  // the direction from there to its center
};

/// The way of a disc from where something has stopped it to where the next thing does.
struct Stretch {
    Touch from, to;
    double turned = 0;  // about an end, clockwise

    Touch middle() const;
    std::pair<Stretch, Stretch> parted_at(const Touch& touch) const;
    /// Whether the disc comes to touch something just there and like that.
    bool passes(const Touch& touch, double tolerance) const;
};

/// Follows lines as closely as a disc of its size can: what is narrower lets nothing through.
class RollingDisc {
  public:
    RollingDisc(Lines& lines, double radius);
    double radius() const { return radius_; }
    bool exhausted() const { return lines_.exhausted(); }

    bool fits(P center) const;
    /// Where something stops it on its way in a direction; absent when nothing does.
    std::optional<Touch> slide(P center, P direction, double length) const;
    /// Rolls as far as it can along what it touches. Then it touches what comes next.
    Stretch roll(Touch& touch) const;
    /// Where it could touch a stretch, but for its very ends.
    std::optional<P> place_beside(const Stretch& stretch) const;

  private:
    struct Stop {
        double way;
        Segment line;
    };
    std::optional<Stop> first_stop(P center, P direction, double length) const;
    Touch touching(P center, const Segment& line) const;
    Stretch turn(Touch& touch) const;
    /// It stays until the next call.
    const Patch& around(P place, double reach) const {
        lines_.move(patch_, place, reach);
        return patch_;
    }

    Lines& lines_;
    mutable Patch patch_;
    double radius_;
    double kept_;  // slightly less: it grazes what it touches already
};

}  // namespace quv::hatch
