#include "display/search/united.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>

#include "base/tasks.h"
#include "display/search/track_outline.h"
#include "model/geometry/box_index.h"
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
    explicit EdgeLines(const Edges& edges) : Lines(edges.spacing), edges_(edges) {}

  private:
    bool fill(Patch& patch, std::size_t most) override {
        patch.lines.clear();
        return edges_.index.query(patch.box, [&](std::uint32_t i) {
            if (reaches_into(edges_.all[i], patch.box)) patch.lines.push_back(edges_.all[i]);
            return patch.lines.size() <= most;
        });
    }
    const Edges& edges_;
};

/// The outline around all that hangs together with a loop; empty where that reaches farther left.
Loop outline_around(P leftmost, const Edges& edges, double radius) {
    EdgeLines lines(edges);
    const RollingDisc disc(lines, radius);
    const P free{-1, 0};
    if (!disc.fits(leftmost + free * radius)) return {};
    const Track track = roll_around(
        disc, {{leftmost, leftmost}, leftmost, free},
        [&](const Stretch& stretch) { return is_farther_left(stretch.to.at, leftmost); });
    if (track.closed || track.stretches.empty()) return {};
    Loop outline = corners_of(track);
    std::ranges::reverse(outline);
    return outline;
}

}  // namespace

std::vector<Loop> united(std::vector<Loop> loops, double tolerance) {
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
    std::vector<std::pair<P, Loop>> outlines(near.size());
    tasks::for_each_index(
        near.size(),
        [&](std::size_t i) {
            const P leftmost = *std::ranges::min_element(near[i], is_farther_left) - origin;
            outlines[i] = {leftmost, outline_around(leftmost, edges, tolerance / 2)};
        },
        16);
    // Of loops that are there twice, both have one.
    std::ranges::sort(outlines, is_farther_left, &std::pair<P, Loop>::first);
    std::optional<P> last;
    for (auto& [leftmost, outline] : outlines) {
        if (outline.empty() || leftmost == last) continue;
        last = leftmost;
        for (P& corner : outline) corner = corner + origin;
        alone.push_back(std::move(outline));
    }
    return alone;
}

}  // namespace quv::hatch
