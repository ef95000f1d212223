#pragma once

#include <optional>
#include <utility>

#include "display/search/lines.h"

// Finds the lines that enclose a point, by rolling a disc along them.
//
// When the user clicks a point to hatch the area around it, the lines of that area may belong to
// any objects. They cross each other and go on behind corners, and small gaps between them count as
// closed. So it isn't enough to join the ends of lines. Instead, a disc rolls along them, like a
// coin along the walls of a room. It is as wide as the widest gap that counts as closed, so it
// can't leave the area.
//
// 1. `slide` moves the disc in one direction until it touches a line.
// 2. `roll` moves the disc along the line, which is always on its right, until it touches another
//    line or comes to the end of its own.
// 3. At an end, `roll` turns the disc clockwise about it until it touches something else.
// 4. Steps 2 and 3 are repeated until the disc is back at its first contact (`roll_around`). Then
//    the lines that it has touched are the boundary.
//
// Example: a room has its corners at (0, 0) and (10, 10). Its right wall has a gap from (10, 4) to
// (10, 4.4), and the disc has a radius of 0.5. Its centre slides from (5, 5) to (9.5, 5), where it
// touches the right wall. It rolls up to (9.5, 9.5), where it touches the upper wall, and then
// along that, the left and the lower wall. From there it rolls up along the right wall to (9.5, 4),
// where the wall ends. It turns about this end, until it touches the end at (10, 4.4) on the other
// side of the gap. It turns about that, and rolls up along the rest of the wall to where it began.
namespace quv::hatch {

/// A contact between a disc and a line. The disc rolls forward and has the line on its right.
struct Touch {
    /// The line, in the direction in which the disc rolls. If the disc touches only the end of a
    /// line, and turns about it, both points are that end.
    Segment along;
    P at;
    P free;  // direction from the contact to the centre of the disc, of length 1
};

/// The movement of a disc from one contact to the next: either straight along a line, or around the
/// end of a line.
struct Stretch {
    Touch from, to;
    /// Angle by which the disc turns clockwise about an end; 0 if it rolls along a line.
    double turned = 0;

    Touch middle() const;
    std::pair<Stretch, Stretch> parted_at(const Touch& touch) const;
    /// Whether the disc has the given contact during this movement: at the same point and with its
    /// centre in the same direction.
    bool passes(const Touch& touch, double tolerance) const;
};

/// Rolls along lines. Gaps that are narrower than the disc are closed for it.
class RollingDisc {
  public:
    RollingDisc(Lines& lines, double radius);
    double radius() const { return radius_; }
    bool exhausted() const { return lines_.exhausted(); }

    bool fits(P center) const;
    /// Moves a disc in a direction until it touches a line, and returns the contact. Absent if it
    /// touches nothing within `length`.
    std::optional<Touch> slide(P center, P direction, double length) const;
    /// Rolls along the line of a contact, or around its end, until the disc touches something else.
    /// Returns the movement, and changes `touch` to the new contact.
    Stretch roll(Touch& touch) const;
    /// Returns a place for the centre where this disc has room while it touches the line of a
    /// stretch. Another disc, of a different size, has rolled along that stretch. Places at the
    /// very ends of the stretch don't count.
    std::optional<P> place_beside(const Stretch& stretch) const;

  private:
    struct Stop {
        double way;
        Segment line;
    };
    std::optional<Stop> first_stop(P center, P direction, double length) const;
    Touch touching(P center, const Segment& line) const;
    Stretch turn(Touch& touch) const;
    /// Returns the lines around a place, at least within `reach`. They are valid until the next
    /// call.
    const Patch& around(P place, double reach) const {
        lines_.move(patch_, place, reach);
        return patch_;
    }

    Lines& lines_;
    mutable Patch patch_;
    double radius_;
    /// A little less than `radius_`, so that the disc doesn't collide with the line that it
    /// touches.
    double kept_;
};

}  // namespace quv::hatch
