#pragma once

#include <optional>
#include <utility>

#include "display/search/lines.h"

// Finds the lines that enclose a point, by rolling a disc along them.
//
// The problem: when the user clicks a point to hatch the area around it, the lines around this area
// may belong to any objects. The lines cross each other and go on behind the corners of the area.
// There may also be small gaps between them, which count as closed. So it isn't enough to join
// lines at their ends.
//
// The solution: a disc rolls along the lines, like a coin along the walls of a room. The disc is as
// wide as the widest gap that counts as closed, so it can't leave the area. The lines that it
// touches are the boundary of the area.
//
// The steps:
// 1. `slide` moves the disc in one direction until it touches a line.
// 2. `roll` moves the disc along this line, which is always on its right. The disc stops where it
//    touches another line, or where its line ends.
// 3. Where the line ends, `roll` turns the disc clockwise about this end, until the disc touches
//    something else.
// 4. `roll_around` repeats steps 2 and 3 until the disc is back at its first contact.
//
// An example: a room has corners at (0, 0) and (10, 10). Its right wall has a gap from (10, 4) to
// (10, 4.4). The disc has the radius 0.5, and its centre starts at (5, 5).
//
//    step   movement of the disc                                              centre afterwards
//    1      slides to the right, and touches the right wall above the gap     (9.5, 5)
//    2      rolls up along the right wall, and touches the upper wall         (9.5, 9.5)
//    2      rolls along the upper, the left and the lower wall                (9.5, 0.5)
//    2      rolls up along the right wall, which ends at the gap              (9.5, 4)
//    3      turns about the lower end of the gap, and touches the upper end   (9.54, 4.2)
//    3      turns about the upper end of the gap                              (9.5, 4.4)
//    2      rolls up along the rest of the right wall, back to where it was   (9.5, 5)
namespace quv::hatch {

/// A contact between a disc and a line. The disc rolls forward, and the line is on its right.
struct Touch {
    /// The line that the disc touches, in the direction in which the disc rolls. If the disc turns
    /// about the end of a line, both points are this end.
    Segment along;
    P at;
    P to_center;  // direction from the point `at` to the centre of the disc
};

/// The movement of a disc from one contact to the next: either straight along a line, or around the
/// end of a line.
struct Movement {
    Touch from, to;
    /// Angle by which the disc turns clockwise about the end of a line; 0 if it rolls along a line.
    double turned = 0;

    Touch middle() const;
    std::pair<Movement, Movement> parted_at(const Touch& touch) const;
    /// Whether the disc has the given contact at some moment of this movement: it touches the same
    /// point, and its centre lies in the same direction from there.
    bool passes(const Touch& touch, double tolerance) const;
};

/// A disc that rolls along lines. It can't roll through gaps that are narrower than the disc.
class RollingDisc {
  public:
    RollingDisc(Lines& lines, double radius);
    double radius() const { return radius_; }
    bool exhausted() const { return lines_.exhausted(); }

    bool fits(P center) const;
    /// Moves a disc in a direction until it touches a line, and returns the contact. Returns
    /// nothing if the disc touches no line within the distance `length`.
    std::optional<Touch> slide(P center, P direction, double length) const;
    /// Rolls the disc along the line of a contact, or around the end of this line, until the disc
    /// touches something else. Returns this movement, and changes `touch` to the new contact.
    Movement roll(Touch& touch) const;
    /// Returns a place for the centre of this disc, beside the line along which another disc has
    /// rolled in `movement`. Returns nothing if other lines leave no room for this disc.
    std::optional<P> place_beside(const Movement& movement) const;

  private:
    struct Stop {
        double way;
        Segment line;
    };
    std::optional<Stop> first_stop(P center, P direction, double length) const;
    Touch touching(P center, const Segment& line) const;
    Movement turn(Touch& touch) const;
    /// Returns the lines around a place, at least those within the distance `reach`. The result is
    /// valid until the next call.
    const Patch& around(P place, double reach) const {
        lines_.move(patch_, place, reach);
        return patch_;
    }

    Lines& lines_;
    mutable Patch patch_;
    double radius_;
    /// A little less than `radius_`. A line collides with the disc only if it is nearer to the
    /// centre than this. So the line that the disc touches doesn't count as a collision.
    double collision_radius_;
};

}  // namespace quv::hatch
