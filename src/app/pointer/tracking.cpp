#include "app/pointer/tracking.h"

#include <algorithm>

namespace quv {
namespace {

constexpr double same_place = 1e-9;
/// A factor: the cursor snaps to an intersection of two tracking rays, or to a ray from the base
/// point, from 2.5 times as far away as to other rays.
constexpr double strong_snap_factor = 2.5;

P along(const TrackRay& ray) { return canvas::at_degrees(ray.degrees); }
double distance_to(const TrackRay& ray, P point) {
    return std::abs(cross(along(ray), point - ray.from));
}
bool holds_alone(const TrackRay& ray, P pointer, double tolerance) {
    return distance_to(ray, pointer) <=
           (ray.of == TrackRay::Of::Base ? strong_snap_factor : 1) * tolerance;
}
P foot_on(const TrackRay& ray, P point) {
    return ray.from + along(ray) * dot(along(ray), point - ray.from);
}

std::optional<P> crossing(const TrackRay& a, const TrackRay& b) {
    if (distance(a.from, b.from) < 1e-12) return {};
    const double apart = std::remainder(a.degrees - b.degrees, 180);
    if (std::abs(apart) < 1e-9) return {};
    const double turn = cross(along(a), along(b));
    return a.from + along(a) * (cross(b.from - a.from, along(b)) / turn);
}

}  // namespace

std::optional<double> TrackingState::rest_on(std::optional<P> snapped, double seconds_now) {
    if (!snapped) {
        hovered_.reset();
        return {};
    }
    if (!hovered_ || distance(*hovered_, *snapped) > same_place) {
        hovered_ = snapped;
        since_ = seconds_now;
        taken_ = false;
    }
    if (taken_) return {};
    if (const double left = since_ + rest - seconds_now; left > 1e-6) return left;
    taken_ = true;
    if (const auto place = canvas::find_tracking_point(points_, *snapped)) {
        points_.erase(points_.begin() + static_cast<std::ptrdiff_t>(*place));
    } else {
        points_.push_back(*snapped);
        if (points_.size() > most_points) points_.erase(points_.begin());
    }
    return {};
}

P canvas::at_degrees(double degrees) {
    constexpr P axes[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    if (std::fmod(degrees, 90) != 0) return at_angle(degrees * pi / 180);
    const int quarters = static_cast<int>(std::fmod(degrees, 360) / 90);
    return axes[(quarters + 4) % 4];
}

std::optional<std::size_t> canvas::find_tracking_point(std::span<const P> points, P point) {
    const auto found =
        std::ranges::find_if(points, [&](P other) { return distance(other, point) <= same_place; });
    if (found == points.end()) return {};
    return static_cast<std::size_t>(found - points.begin());
}

void canvas::add_rays(std::vector<TrackRay>& rays, TrackRay::Of of, P from, double increment) {
    // Increments of less than 1° are not used: the rays would be so close that the cursor would
    // snap to a ray everywhere.
    const double step = std::max(increment, 1.0);
    const int count = std::max(static_cast<int>(std::round(360 / step)), 1);
    for (int i = 0; i < count; ++i) rays.push_back({of, from, i * step});
}

std::vector<TrackRay> canvas::tracking_candidates(std::span<const TrackRay> rays, P pointer,
                                                  double tolerance) {
    std::vector<TrackRay> near;
    for (const TrackRay& ray : rays) {
        const bool ahead = dot(along(ray), pointer - ray.from) > 0;
        if (ahead && distance_to(ray, pointer) <= strong_snap_factor * tolerance)
            near.push_back(ray);
    }
    std::ranges::stable_sort(near, {}, [&](const TrackRay& r) { return distance_to(r, pointer); });
    return near;
}

std::optional<Tracked> track(std::span<const TrackRay> rays, P pointer, double tolerance) {
    std::vector<TrackRay> near = canvas::tracking_candidates(rays, pointer, tolerance);
    if (near.empty()) return {};
    // If the pointer is close to a point where many rays start, all of these rays are near the
    // pointer. Then the nearest 24 are enough.
    constexpr std::size_t most_rays = 24;
    if (near.size() > most_rays) near.resize(most_rays);

    // Finds the intersection of two rays that is nearest to the pointer, if one is near enough.
    double nearest = strong_snap_factor * tolerance;
    std::optional<Tracked> best;
    for (std::size_t i = 0; i < near.size(); ++i) {
        for (std::size_t j = i + 1; j < near.size(); ++j) {
            const auto at = crossing(near[i], near[j]);
            if (!at || distance(*at, pointer) > nearest) continue;
            nearest = distance(*at, pointer);
            best = Tracked{*at, {near[i], near[j]}};
        }
    }
    if (best) return best;
    const auto held = std::ranges::find_if(
        near, [&](const TrackRay& ray) { return holds_alone(ray, pointer, tolerance); });
    if (held == near.end()) return {};
    return Tracked{foot_on(*held, pointer), {*held}};
}

}  // namespace quv
