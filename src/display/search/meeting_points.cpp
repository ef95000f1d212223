/*
 * Merges points that lie close together into numbered places, found again through a hash table of
 * cells. meet() first enters each point that has no place near enough, then asks for all of them,
 * and this second pass only reads, so it can run on several threads. Numbers stay valid from one
 * call to the next.
 */
#include "display/search/meeting_points.h"

#include <bit>
#include <utility>

#include "base/numbers.h"
#include "base/tasks.h"

namespace quv::hatch {

std::vector<std::uint32_t> MeetingPoints::meet(std::span<const P> points) {
    make_room(points.size());
    for (const P p : points) {
        if (nearest(p) == none) add(p);
    }
    std::vector<std::uint32_t> met(points.size());
    constexpr std::size_t slice = 4096;
    tasks::for_each_index(
        points.size(), [&](std::size_t i) { met[i] = nearest(points[i]); }, slice);
    return met;
}

/// Different cells may share a bucket: who looks there compares distances anyway.
std::size_t MeetingPoints::bucket_of(P cell) const {
    const auto x = static_cast<std::uint64_t>(saturate<std::int64_t>(cell.x));
    const auto y = static_cast<std::uint64_t>(saturate<std::int64_t>(cell.y));
    const std::uint64_t hash = (x * 0x9E3779B97F4A7C15u ^ y) * 0xC2B2AE3D27D4EB4Fu;
    return (hash ^ hash >> 32) & (first_.size() - 1);
}

std::uint32_t MeetingPoints::nearest(P point) const {
    // Whatever lies within the tolerance is in one of four cells.
    const P corner{std::floor(point.x / (2 * tolerance_) - 0.5),
                   std::floor(point.y / (2 * tolerance_) - 0.5)};
    std::uint32_t best = none;
    double least = tolerance_ * tolerance_;
    // With a tolerance of 1, cells are 2 wide. For x = 4.3 the corner is floor(2.15 - 0.5) = 1,
    // and cells 1 and 2 cover 2 to 6, so all from 3.3 to 5.3.
    for (const P way : {P{0, 0}, P{1, 0}, P{0, 1}, P{1, 1}}) {
        for (auto place = first_[bucket_of(corner + way)]; place != none; place = next_[place]) {
            const P way_there = places_[place] - point;
            const double away = dot(way_there, way_there);
            if (away > least || (away == least && place > best)) continue;
            best = place;
            least = away;
        }
    }
    return best;
}

void MeetingPoints::add(P point) {
    const std::size_t bucket =
        bucket_of({std::floor(point.x / (2 * tolerance_)), std::floor(point.y / (2 * tolerance_))});
    next_.push_back(first_[bucket]);
    first_[bucket] = static_cast<std::uint32_t>(places_.size());
    places_.push_back(point);
}

void MeetingPoints::make_room(std::size_t more) {
    const std::size_t wanted = std::bit_ceil(places_.size() + more + 1);
    if (first_.size() >= wanted) return;
    first_.assign(wanted, none);
    next_.clear();
    // Adding in the old order gives each place its old number, which callers may hold.
    for (const P p : std::exchange(places_, {})) add(p);
}

}  // namespace quv::hatch
