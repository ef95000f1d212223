#pragma once

#include <cstddef>
#include <vector>

#include "model/point.h"

namespace quv::hatch {

struct Segment {
    P a, b;
    friend bool operator==(const Segment&, const Segment&) = default;
};

/// The lines in a square of the drawing. `Lines::move` moves the square, and reads the lines in it.
struct Patch {
    BBox box;
    std::vector<Segment> lines;
    double half = 0;  // half the width of the square `box`
};

/// The lines along which a disc rolls (rolling_disc.h). A drawing can have millions of lines, so
/// they are read only for a small square around the disc, a `Patch`. A derived class defines where
/// the lines come from.
class Lines {
  public:
    /// `half` is about half the width of the first `Patch`, the square in which lines are read.
    /// `most_spent` is the longest time that a search may take, in nanoseconds.
    explicit Lines(double half = 0, std::size_t most_spent = 600'000'000)
        : most_spent_(most_spent), last_half_(half) {}
    virtual ~Lines() = default;

    /// Makes sure that `patch` has all lines within the distance `reach` of `place`. If the square
    /// of `patch` doesn't reach so far, moves the square to `place`, and reads the lines in it.
    void move(Patch& patch, P place, double reach);
    /// Adds the time for calculations with this number of lines to the time that the search has
    /// taken.
    void count(std::size_t lines) { spend(25 * lines); }
    /// Whether the search has taken so long that it must stop, or else the window would stutter.
    /// From then on, `move` may leave out lines.
    bool exhausted() const { return spent_ > most_spent_; }

  protected:
    /// Fills `patch` with the lines that reach into its square. If there are more than `most`, some
    /// lines are missing, and the result is false.
    virtual bool fill(Patch& patch, std::size_t most) = 0;
    /// Adds a number of nanoseconds to the time that the search has taken. This time is estimated,
    /// not measured. So the same search always has the same result, also on a slow computer.
    void spend(std::size_t time) { spent_ += time; }

  private:
    std::size_t spent_ = 0;  // time that the search has taken, in nanoseconds
    std::size_t most_spent_;
    double last_half_;  // half the width of the last square in which lines were read
};

}  // namespace quv::hatch
