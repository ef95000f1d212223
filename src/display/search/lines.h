#pragma once

#include <cstddef>
#include <vector>

#include "model/point.h"

namespace quv::hatch {

struct Segment {
    P a, b;
    friend bool operator==(const Segment&, const Segment&) = default;
};
bool reaches_into(const Segment& line, const BBox& box);

/// All lines in a part of the plane, which goes along with whoever follows them.
struct Patch {
    BBox box;
    std::vector<Segment> lines;
    double half = 0;  // of its width
};

/// Lines that somebody follows. They are looked up a patch at a time.
class Lines {
  public:
    /// The first patch reaches about so far to each side.
    explicit Lines(double half = 0) : last_half_(half) {}
    virtual ~Lines() = default;

    /// Afterwards the patch has all lines around a place, at least so far from it.
    void move(Patch& patch, P place, double reach);
    /// Takes note of lines that were looked at closely.
    void count(std::size_t lines) { spend(25 * lines); }
    /// Whether all of it has taken so long that the window would stutter. From then on lines may be
    /// missing.
    bool exhausted() const { return spent_ > most_spent; }

  protected:
    /// Puts the lines into a patch that reach into its box. Whether these aren't more than wanted;
    /// else some are missing.
    virtual bool fill(Patch& patch, std::size_t most) = 0;
    void spend(std::size_t time) { spent_ += time; }

  private:
    /// In nanoseconds, as it takes them on a usual machine: the same search always ends alike.
    static constexpr std::size_t most_spent = 500'000'000;
    std::size_t spent_ = 0;
    double last_half_;  // of any patch
};

}  // namespace quv::hatch
