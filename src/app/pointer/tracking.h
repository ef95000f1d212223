#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "model/point.h"

// Tracking: the pointer holds on to rays through the base point and through
// points of objects on which it has rested.
namespace quv {

struct TrackRay {
    enum class Of : std::uint8_t { Base, Object } of = Of::Base;
    P from;
    double degrees = 0;

    std::string_view label() const { return of == Of::Base ? "PolarTrack" : "Track"; }
};

/// The points through which rays run, and the one on which the pointer rests.
class TrackingState {
  public:
    static constexpr std::size_t most_points = 7;
    static constexpr double rest = 0.45;  // seconds until a point counts

    const std::vector<P>& points() const { return points_; }  // oldest first
    void clear() { *this = {}; }

    /// Takes the snapped point of this frame, if there is one. A point on which
    /// the pointer rests is taken up, or given up when it had been taken before.
    /// How long that will still last; absent when nothing is about to happen.
    std::optional<double> rest_on(std::optional<P> snapped, double seconds_now);

  private:
    std::vector<P> points_;
    std::optional<P> hovered_;
    double since_ = 0;
    bool taken_ = false;
};

namespace canvas {

/// The unit vector at an angle; exact along the axes, so that what is drawn there has no
/// crumbs.
P at_degrees(double degrees);

/// The place of a point in the list.
std::optional<std::size_t> find_tracking_point(std::span<const P> points, P point);

/// Rays at every multiple of the increment, the first along the x axis.
void add_rays(std::vector<TrackRay>& rays, TrackRay::Of of, P from, double increment);

/// The rays that pass near the pointer and run towards it, the nearest first.
std::vector<TrackRay> tracking_candidates(std::span<const TrackRay> rays, P pointer,
                                          double tolerance);

}  // namespace canvas

/// A place on one ray, or on two where they cross.
struct Tracked {
    P at;
    std::vector<TrackRay> rays;
};
std::optional<Tracked> track(std::span<const TrackRay> rays, P pointer, double tolerance);

}  // namespace quv
