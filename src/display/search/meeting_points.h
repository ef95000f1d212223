#pragma once

#include <cstdint>
#include <span>
#include <vector>

#include "model/point.h"

namespace quv::hatch {

/// Places where lines meet: each stands for all points within a tolerance.
class MeetingPoints {
  public:
    explicit MeetingPoints(double tolerance) : tolerance_(tolerance) {}

    /// Takes in more points, then says for each of them the nearest place. All of
    /// them are in before the first is asked about, so equal points always meet.
    std::vector<std::uint32_t> meet(std::span<const P> points);
    const std::vector<P>& places() const { return places_; }

  private:
    static constexpr std::uint32_t none = ~0u;

    std::uint32_t nearest(P point) const;
    void add(P point);
    void make_room(std::size_t more);
    std::size_t bucket_of(P cell) const;

    double tolerance_;
    std::vector<P> places_;
    // Places by cells of two tolerances: a first one, then each names the next.
    std::vector<std::uint32_t> first_, next_;
};

}  // namespace quv::hatch
