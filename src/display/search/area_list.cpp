#include "display/search/area_list.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "display/search/loop_edges.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

namespace quv::hatch {
namespace {

struct MeasuredLoop {
    const Loop* loop;
    BBox box;
    double size;

    explicit MeasuredLoop(const Loop& l)
        : loop(&l), box(box_of(l)), size(std::abs(geom::polygon_area_signed(l))) {}
};

/// Estimates how far the chords of a loop are from the original curves. The chords of a curve
/// differ by small angles. If the angle at a corner is larger, it is a real corner and not part of
/// a curve.
double chord_error(const Loop& loop, double coarsest) {
    constexpr double most_turn = 0.5;
    double error = 0;
    for (std::size_t i = 0; i < loop.size(); ++i) {
        const P before = loop[i] - loop[i > 0 ? i - 1 : loop.size() - 1];
        const P after = loop[i + 1 < loop.size() ? i + 1 : 0] - loop[i];
        const double turn = std::abs(std::atan2(cross(before, after), dot(before, after)));
        if (turn > most_turn) continue;
        error = std::max(error, std::min(length(before), length(after)) * turn / 8);
    }
    return std::min(error, coarsest);
}

/// Compares two loops that may have been found along the same lines. If they are the same except
/// for small errors, returns the largest distance between them. Returns nothing if they are
/// different loops.
std::optional<double> gap_between(const MeasuredLoop& a, const MeasuredLoop& b, double tolerance) {
    const double coarsest = loop_error_in(a.box);
    const double farthest = tolerance + 2 * coarsest;
    if (!a.box.grown(farthest).contains(b.box) || !b.box.grown(farthest).contains(a.box)) return {};
    tolerance += chord_error(*a.loop, coarsest) + chord_error(*b.loop, coarsest) +
                 geom::point_tolerance({a.box.min, a.box.max});
    double gap = 0;
    for (const auto& [loop, other] : {std::pair(a.loop, b.loop), std::pair(b.loop, a.loop)}) {
        const LoopEdges edges(*other);
        for (const P corner : *loop) {
            gap = std::max(gap, edges.away(corner, tolerance));
            if (gap > tolerance) return {};
        }
    }
    return gap;
}

/// A list of loops, with an index that finds them by their place. An area can have thousands of
/// islands, for instance all houses of a town.
class LoopIndex {
  public:
    explicit LoopIndex(std::span<const Loop> loops) : loops_(loops.begin(), loops.end()) {
        std::vector<BBox> boxes;
        for (const MeasuredLoop& measured : loops_) boxes.push_back(measured.box);
        index_ = index_over(boxes);
    }
    std::size_t size() const { return loops_.size(); }
    const MeasuredLoop& operator[](std::size_t i) const { return loops_[i]; }
    void add(const Loop& loop) {
        loops_.emplace_back(loop);
        index_.insert(loops_.back().box, static_cast<std::uint32_t>(loops_.size() - 1));
    }
    /// Calls `visit(i, gap)` for each loop that is the same as `measured` except for small errors.
    /// `gap` is the largest distance between the two.
    template <class Visit>
    void each_like(const MeasuredLoop& measured, double tolerance, const Visit& visit) const {
        index_.query(measured.box, [&](std::uint32_t i) {
            const auto gap = gap_between(loops_[i], measured, tolerance);
            if (gap) visit(i, *gap);
            return true;
        });
    }
    /// Whether the loops of this list fill the area around a given loop. Ignores loops that aren't
    /// larger than the given one, since they can't contain it.
    bool fill_around(const MeasuredLoop& measured) const {
        std::optional<P> middle;
        bool filled = false;
        index_.query({measured.box.center(), measured.box.center()}, [&](std::uint32_t i) {
            if (loops_[i].size <= measured.size) return true;
            if (!middle) middle = place_inside({measured.loop, 1});
            filled ^= geom::point_in_polygon(*loops_[i].loop, *middle);
            return true;
        });
        return filled;
    }

  private:
    std::vector<MeasuredLoop> loops_;
    BoxIndex index_;
};

/// A loop that a hatch and a picked area have in common: its index in the hatch, its index in the
/// area, and the largest distance between these two loops.
struct Common {
    std::size_t held, added;
    double gap;
};

/// Returns pairs of equal loops, one from the hatch `held` and one from the picked area `added`.
/// Each loop belongs to at most one pair. The two sides of a thin wall may be so near to each other
/// that both seem equal to the same loop. So the pairs with the smallest distances are taken first.
std::vector<Common> common_loops(const LoopIndex& held, const LoopIndex& added, double tolerance) {
    std::vector<Common> near;
    for (std::size_t k = 0; k < added.size(); ++k) {
        held.each_like(added[k], tolerance, [&](std::size_t i, double gap) {
            near.push_back({i, k, gap});
        });
    }
    std::ranges::stable_sort(near, {}, &Common::gap);
    std::vector<bool> taken_held(held.size()), taken_added(added.size());
    std::erase_if(near, [&](const Common& loop) {
        if (taken_held[loop.held] || taken_added[loop.added]) return true;
        taken_held[loop.held] = taken_added[loop.added] = true;
        return false;
    });
    return near;
}

}  // namespace

bool is_included(std::span<const Loop> loops, const Boundary& area) {
    if (!point_in_loops(loops, area.point)) return false;
    bool included = false;
    LoopIndex(loops).each_like(MeasuredLoop(area.loops.front()), area.tolerance,
                               [&](std::size_t, double) { included = true; });
    return included;
}

void add_area(std::vector<Loop>& loops, const Boundary& area) {
    const LoopIndex held(loops), added(area.loops);
    // Whether the area lies inside a larger hatched area. It isn't enough to test the picked point:
    // if a room was enlarged after it was hatched, only a part of the room lies in the hatch.
    const bool is_part = point_in_loops(loops, area.point) && held.fill_around(added[0]);
    // Returns for each loop of `those` whether it still bounds the hatch. It does not if `others`
    // fill the area around it, because then both of its sides are hatched.
    const auto kept = [&](const LoopIndex& those, const LoopIndex& others) {
        std::vector<bool> keep(those.size());
        for (std::size_t i = 0; i < those.size(); ++i)
            keep[i] = is_part || !others.fill_around(those[i]);
        return keep;
    };
    std::vector<bool> keep_held = kept(held, added), keep_added = kept(added, held);
    for (const Common& loop : common_loops(held, added, area.tolerance)) {
        const bool same_side =
            held.fill_around(held[loop.held]) == added.fill_around(added[loop.added]);
        keep_held[loop.held] = same_side && !is_part;
        keep_added[loop.added] = false;
    }
    std::vector<Loop> all;
    for (std::size_t i = 0; i < loops.size(); ++i) {
        if (keep_held[i]) all.push_back(std::move(loops[i]));
    }
    for (std::size_t k = 0; k < area.loops.size(); ++k) {
        if (keep_added[k]) all.push_back(area.loops[k]);
    }
    loops = std::move(all);
}

void add_outlines(std::vector<Loop>& loops, std::span<const Loop> outlines, double tolerance) {
    LoopIndex all(loops);
    std::vector<Loop> added;
    for (const Loop& outline : outlines) {
        bool is_there = false;
        all.each_like(MeasuredLoop(outline), tolerance,
                      [&](std::size_t, double) { is_there = true; });
        if (is_there) continue;
        all.add(outline);
        added.push_back(outline);
    }
    loops.insert(loops.end(), added.begin(), added.end());
}

}  // namespace quv::hatch
