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

// A disc rolls around each loop from its leftmost corner. Where it comes to a place farther left,
// the loop is a part of something larger, around which another one leads.
namespace quv::hatch {
namespace {

bool is_farther_left(P a, P b) { return std::tie(a.x, a.y) < std::tie(b.x, b.y); }

/// The edges of many loops, relative to a place among them.
struct Edges {
    std::vector<Segment> all;
    BoxIndex index;
    double spacing;  // about as far they lie from each other

    Edges(std::span<const Loop> loops, P origin) {
        std::size_t count = 0;
        for (const Loop& loop : loops) count += loop.size();
        all.reserve(count);
        for (const Loop& loop : loops) {
            for (std::size_t i = 0; i < loop.size(); ++i)
                all.push_back({loop[i] - origin, loop[(i + 1) % loop.size()] - origin});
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
    /// In nanoseconds. A hedge of a thousand shrubs may hang together.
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

/// The leftmost corners of loops, from left to right. A disc that has come by from one that is
/// farther left has gone the same way already.
class Starts {
  public:
    Starts(std::vector<P> places, double near) : places_(std::move(places)), near_(near) {
        std::ranges::sort(places_, is_farther_left);
        std::vector<BBox> boxes;
        for (const P place : places_) boxes.push_back({place, place});
        index_ = index_over(boxes);
        first_to_pass_ = std::vector<std::atomic<std::size_t>>(places_.size());
        for (std::size_t i = 0; i < places_.size(); ++i) first_to_pass_[i] = i;
    }
    std::size_t size() const { return places_.size(); }
    Touch operator[](std::size_t i) const { return {{places_[i], places_[i]}, places_[i], left}; }
    void pass(const Stretch& stretch, std::size_t start) {
        const BBox way = BBox::around(stretch.from.at, stretch.to.at).grown(near_);
        index_.query(way, [&](std::uint32_t i) {
            if (stretch.passes((*this)[i], near_)) tasks::keep_smallest(first_to_pass_[i], start);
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

/// The outline around all that hangs together with a loop; empty where that reaches farther left,
/// and absent when it takes too long.
std::optional<Loop> outline_from(std::size_t i, Starts& starts, const Edges& edges, double radius) {
    EdgeLines lines(edges);
    const RollingDisc disc(lines, radius);
    const Touch start = starts[i];
    if (!disc.fits(start.at + start.free * radius)) return Loop();
    const auto comes_farther_left = [&](const Stretch& stretch) {
        starts.pass(stretch, i);
        return stretch.to.at.x < start.at.x - radius;
    };
    const Track track = roll_around(disc, start, comes_farther_left);
    if (lines.exhausted()) return {};
    if (track.closed || track.stretches.empty()) return Loop();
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
    // No finer than the coordinates themselves.
    tolerance = std::max(tolerance, 1e-8 * std::hypot(all.width(), all.height()));
    const P origin = all.center();
    const Edges edges(near, origin);
    std::vector<P> leftmost;
    for (Loop& loop : near) {
        for (P& corner : loop) corner = corner - origin;
        leftmost.push_back(*std::ranges::min_element(loop, is_farther_left));
    }
    const double radius = tolerance / 2;
    Starts starts(std::move(leftmost), radius / 10);
    std::vector<std::optional<Loop>> outlines(starts.size(), Loop());
    tasks::for_each_index(
        starts.size(),
        [&](std::size_t i) {
            if (starts.is_first(i)) outlines[i] = outline_from(i, starts, edges, radius);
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
