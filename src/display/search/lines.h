#pragma once

#include <cstddef>
#include <vector>

#include "model/point.h"

namespace quv::hatch {

struct Segment {
    P a, b;
    friend bool operator==(const Segment&, const Segment&) = default;
};

/// All lines in a square that goes along with whoever follows them.
struct Patch {
    BBox box;
    std::vector<Segment> lines;
    double half = 0;  // of its width
};

/// Lines that somebody follows. They are looked up a patch at a time.
class Lines {
  public:
    /// The first patch reaches about so far to each side.
    explicit Lines(double half = 0, std::size_t most_spent = 600'000'000)
        : most_spent_(most_spent), last_half_(half) {}
    virtual ~Lines() = default;

    /// Afterwards the patch has all lines around a place, at least so far from it.
    void move(Patch& patch, P place, double reach);
    /// Lines that were looked at closely take their time, too.
    void count(std::size_t lines) { spend(25 * lines); }
    /// Whether all of it has taken so long that the window would stutter. From then on lines may be
    /// missing.
    bool exhausted() const { return spent_ > most_spent_; }

  protected:
    /// Puts the lines into a patch that reach into its box. Whether these aren't more than wanted;
    /// else some are missing.
    virtual bool fill(Patch& patch, std::size_t most) = 0;
    /// In nanoseconds, as a usual machine needs them; no clock is asked, so the same search always
    /// ends alike.
    void spend(std::size_t time) { spent_ += time; }

  private:
    std::size_t spent_ = 0;  // in nanoseconds
    std::size_t most_spent_;
    double last_half_;  // of any patch
};

}  // namespace quv::hatch
