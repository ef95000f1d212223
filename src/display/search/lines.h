#pragma once

#include <cstddef>
#include <vector>

#include "model/point.h"

namespace quv::hatch {

struct Segment {
    P a, b;
    friend bool operator==(const Segment&, const Segment&) = default;
};

/// All lines in a square around the place where a disc is. When the disc leaves the square,
/// `Lines::move` fills the patch for another one.
struct Patch {
    BBox box;
    std::vector<Segment> lines;
    double half = 0;  // half the width of the square
};

/// The lines along which a disc rolls (rolling_disc.h). A drawing can have millions, so they are
/// read a patch at a time. A derived class knows where they come from.
class Lines {
  public:
    /// `half` is about half the width of the first patch. `most_spent` limits the time that a
    /// search may take, in nanoseconds.
    explicit Lines(double half = 0, std::size_t most_spent = 600'000'000)
        : most_spent_(most_spent), last_half_(half) {}
    virtual ~Lines() = default;

    /// Fills the patch for another square if it doesn't have all lines within `reach` of `place`.
    void move(Patch& patch, P place, double reach);
    /// Adds the time that calculations with so many lines take to the time of the search.
    void count(std::size_t lines) { spend(25 * lines); }
    /// Whether the search has taken so long that the window would stutter. From then on, lines may
    /// be missing.
    bool exhausted() const { return spent_ > most_spent_; }

  protected:
    /// Fills the patch with the lines that reach into its square. Returns false if there are more
    /// than `most`. Then some are missing.
    virtual bool fill(Patch& patch, std::size_t most) = 0;
    /// Adds to the time that the search has taken, in nanoseconds. The time is that of an ordinary
    /// computer and isn't measured, so the same search always has the same result.
    void spend(std::size_t time) { spent_ += time; }

  private:
    std::size_t spent_ = 0;  // time that the search has taken, in nanoseconds
    std::size_t most_spent_;
    double last_half_;  // `Patch::half` of the patch that was filled last
};

}  // namespace quv::hatch
