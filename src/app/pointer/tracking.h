#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "model/point.h"

// Tracking holds the pointer on rays: when the pointer is near a ray, the cursor snaps to the ray.
// The rays start at the base point of the prompt, and at points of objects on which the pointer has
// rested.
namespace quv {

/// A ray to which the cursor snaps when the pointer is near.
struct TrackRay {
    enum class Of : std::uint8_t { Base, Object } of = Of::Base;
    P from;
    double degrees = 0;

    std::string_view label() const { return of == Of::Base ? "PolarTrack" : "Track"; }
};

/// The points of objects at which tracking rays start. The pointer adds a point by resting on it,
/// and removes it in the same way.
class TrackingState {
  public:
    static constexpr std::size_t most_points = 7;
    static constexpr double rest = 0.45;  // seconds that the pointer must rest on a point

    const std::vector<P>& points() const { return points_; }  // the oldest point first
    void clear() { *this = {}; }

    /// Adds a point to `points()` when the pointer has rested on it for `rest` seconds. If the list
    /// has the point already, removes it. To be called in each frame: `snapped` is the point of an
    /// object to which the pointer has snapped, if any. Returns how many seconds the pointer still
    /// has to rest until the list changes; nothing if the list won't change.
    std::optional<double> rest_on(std::optional<P> snapped, double seconds_now);

  private:
    std::vector<P> points_;
    std::optional<P> hovered_;
    double since_ = 0;
    bool taken_ = false;
};

namespace canvas {

/// Returns the unit vector at an angle. It has no rounding error at multiples of 90°, so lines
/// along the axes are exact.
P at_degrees(double degrees);

/// Returns the index of a point in the list; nothing if the list lacks it.
std::optional<std::size_t> find_tracking_point(std::span<const P> points, P point);

/// Adds the rays from a point at all multiples of `increment`, which is in degrees. The first ray
/// points to the right.
void add_rays(std::vector<TrackRay>& rays, TrackRay::Of of, P from, double increment);

/// Returns the rays that lead towards the pointer and pass near it, the nearest first.
std::vector<TrackRay> tracking_candidates(std::span<const TrackRay> rays, P pointer,
                                          double tolerance);

}  // namespace canvas

/// A point to which tracking moves the pointer, with the ray on which the point lies, or the two
/// rays that cross there.
struct Tracked {
    P at;
    std::vector<TrackRay> rays;
};
std::optional<Tracked> track(std::span<const TrackRay> rays, P pointer, double tolerance);

}  // namespace quv
