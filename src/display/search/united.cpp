#include "display/search/united.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <optional>
#include <span>
#include <tuple>
#include <utility>

#include "base/tasks.h"
#include "display/search/track_outline.h"
#include "model/geometry/box_index.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

// Joins loops that touch each other into one outline.
//
// A small disc rolls around each loop from outside, beginning at the leftmost corner of the loop.
// If other loops touch this loop, the disc rolls around all of them. So a group of connected loops
// needs only one disc: the one that begins farthest left. Any other disc stops as soon as it comes
// to a place to the left of its beginning.
//
// An example: two squares overlap. One begins at x = 0, and the other at x = 5. The disc of the
// first square rolls around both, which gives the common outline. The disc of the second square
// comes to a place with x < 5 and stops.
namespace quv::hatch {
namespace {

bool is_farther_left(P a, P b) { return std::tie(a.x, a.y) < std::tie(b.x, b.y); }

/// The edges of many loops, and an index that finds them by place.
struct Edges {
    std::vector<Segment> all;
    BoxIndex index;
    double spacing;  // approximate distance between neighbouring edges of the loops

    explicit Edges(std::span<const Loop> loops) {
        std::size_t count = 0;
        for (const Loop& loop : loops) count += loop.size();
        all.reserve(count);
        for (const Loop& loop : loops) {
            for (std::size_t i = 0; i < loop.size(); ++i)
                all.push_back({loop[i], loop[(i + 1) % loop.size()]});
        }
        std::erase_if(all, [](const Segment& edge) { return edge.a == edge.b; });
        std::vector<BBox> boxes;
        boxes.reserve(all.size());
        for (const Segment& edge : all) boxes.push_back(BBox::around(edge.a, edge.b));
        index = index_over(boxes);
        const BBox whole = index.extents();
        spacing = std::sqrt(whole.width() * whole.height() / static_cast<double>(all.size()));
    }
};

class EdgeLines : public Lines {
  public:
    explicit EdgeLines(const Edges& edges) : Lines(edges.spacing, most_time), edges_(edges) {}

  private:
    /// How long the search for one outline may take, in nanoseconds. Two seconds are much, but some
    /// drawings need them: for example, a hedge may have a thousand shrubs that touch each other.
    static constexpr std::size_t most_time = 2'000'000'000;

    bool fill(Patch& patch, std::size_t most) override {
        patch.lines.clear();
        return edges_.index.query(patch.box, [&](std::uint32_t i) {
            const Segment& edge = edges_.all[i];
            if (geom::segment_hits_box(edge.a, edge.b, patch.box)) patch.lines.push_back(edge);
            return patch.lines.size() <= most;
        });
    }
    const Edges& edges_;
};

/// The leftmost corner of each loop, sorted from left to right. To find the common outline of
/// connected loops, a disc rolls around them from outside, beginning at one of these corners. The
/// corners that a disc passes on its way belong to the same group of loops. So no other disc has to
/// begin at them.
class Starts {
  public:
    Starts(std::span<const Loop> loops, double near) : near_(near), first_to_pass_(loops.size()) {
        std::vector<BBox> boxes;
        for (const Loop& loop : loops) {
            first_to_pass_[places_.size()] = places_.size();
            const P place = places_.emplace_back(loop.front());
            boxes.push_back({place, place});
        }
        index_ = index_over(boxes);
    }
    Touch operator[](std::size_t i) const { return {{places_[i], places_[i]}, places_[i], left}; }
    void pass(const Movement& movement, std::size_t start) {
        const BBox way = BBox::around(movement.from.at, movement.to.at).grown(near_);
        index_.query(way, [&](std::uint32_t i) {
            if (movement.passes((*this)[i], near_)) tasks::keep_smallest(first_to_pass_[i], start);
            return true;
        });
    }
    bool is_first(std::size_t i) const { return first_to_pass_[i] == i; }

  private:
    static constexpr P left{-1, 0};

    std::vector<P> places_;
    double near_;
    BoxIndex index_;
    std::vector<std::atomic<std::size_t>> first_to_pass_;
};

/// Whether a loop touches no other loop. `track` is the path of a disc that has rolled around the
/// loop from outside. If other loops touch this one, the disc has also rolled along their edges.
bool leads_only_around(const Loop& loop, const Track& track) {
    std::vector<P> corners = loop;
    std::ranges::sort(corners, is_farther_left);
    const auto is_own = [&](P end) {
        return std::ranges::binary_search(corners, end, is_farther_left);
    };
    return std::ranges::all_of(track.movements, [&](const Movement& movement) {
        return is_own(movement.from.along.a) && is_own(movement.from.along.b);
    });
}

/// Returns the common outline of a loop and all loops that touch it. Only the call for the leftmost
/// of these loops returns the outline. The calls for the other loops return an empty loop. Returns
/// nothing if the search takes too long.
std::optional<Loop> outline_around(const Loop& loop, std::size_t number, Starts& starts,
                                   const Edges& edges, double radius) {
    EdgeLines lines(edges);
    const RollingDisc disc(lines, radius);
    const Touch start = starts[number];
    if (!disc.fits(start.at + start.to_center * radius)) return Loop();
    const auto comes_farther_left = [&](const Movement& movement) {
        starts.pass(movement, number);
        return movement.to.at.x < start.at.x - radius;
    };
    const Track track = roll_around(disc, start, comes_farther_left);
    if (lines.exhausted()) return {};
    if (track.closed || track.movements.empty()) return Loop();
    if (leads_only_around(loop, track)) return loop;
    Loop outline = corners_of(track);
    std::ranges::reverse(outline);
    return outline;
}

}  // namespace

std::optional<std::vector<Loop>> united(std::vector<Loop> loops, double tolerance) {
    std::vector<BBox> boxes;
    BBox all;
    for (const Loop& loop : loops) all.add(boxes.emplace_back(box_of(loop)));
    const BoxIndex index = index_over(boxes);
    std::vector<Loop> alone, near;
    for (std::uint32_t i = 0; i < loops.size(); ++i) {
        const bool is_alone = index.query(boxes[i], [&](std::uint32_t k) { return k == i; });
        (is_alone ? alone : near).push_back(std::move(loops[i]));
        if (!is_alone)
            tolerance = std::min(tolerance, 1e-5 * std::hypot(boxes[i].width(), boxes[i].height()));
    }
    if (near.empty()) return alone;
    // The tolerance must not be smaller than the rounding errors of the coordinates.
    tolerance = std::max(tolerance, 1e-8 * std::hypot(all.width(), all.height()));
    const P origin = all.center();
    for (Loop& loop : near) {
        for (P& corner : loop) corner = corner - origin;
        std::rotate(loop.begin(), std::ranges::min_element(loop, is_farther_left), loop.end());
    }
    std::ranges::sort(near, is_farther_left, [](const Loop& loop) { return loop.front(); });
    const Edges edges(near);
    const double radius = tolerance / 2;
    Starts starts(near, radius / 10);
    std::vector<std::optional<Loop>> outlines(near.size(), Loop());
    tasks::for_each_index(
        near.size(),
        [&](std::size_t i) {
            if (starts.is_first(i)) outlines[i] = outline_around(near[i], i, starts, edges, radius);
        },
        16);
    for (std::size_t i = 0; i < outlines.size(); ++i) {
        if (!outlines[i]) return {};
        if (outlines[i]->empty() || !starts.is_first(i)) continue;
        for (P& corner : *outlines[i]) corner = corner + origin;
        alone.push_back(std::move(*outlines[i]));
    }
    return alone;
}

}  // namespace quv::hatch
