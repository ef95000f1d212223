#include "model/geometry/clip.h"

#include <algorithm>
#include <array>

namespace quv::geom {
namespace {

/// Returns the distances of a point from the four sides of a box. A distance is negative if the
/// point lies outside that side.
std::array<double, 4> depths(P p, const BBox& box) {
    return {p.x - box.min.x, box.max.x - p.x, p.y - box.min.y, box.max.y - p.y};
}

/// Returns the point where the line from an inner to an outer point crosses a side of the box. The
/// calculation always starts at the inner point. So two neighbouring outlines that run along the
/// same line in opposite directions get exactly the same point.
P leaving(P inner, double inner_depth, P outer, double outer_depth) {
    return inner + (outer - inner) * (inner_depth / (inner_depth - outer_depth));
}

/// Moves a point to the nearest place in a box. Because of rounding errors, the end of an extremely
/// long line may lie far outside of the box even after clipping.
P within(const BBox& box, P p) {
    return {std::clamp(p.x, box.min.x, box.max.x), std::clamp(p.y, box.min.y, box.max.y)};
}

}  // namespace

std::optional<std::pair<P, P>> clip_line(P a, P b, const BBox& box) {
    for (std::size_t side = 0; side < 4; ++side) {
        const double from = depths(a, box)[side], to = depths(b, box)[side];
        if (from < 0 && to < 0) return {};
        if (from < 0) a = leaving(b, to, a, from);
        if (to < 0) b = leaving(a, from, b, to);
    }
    return {{within(box, a), within(box, b)}};
}

std::vector<P> clip_outline(std::span<const P> corners, const BBox& box) {
    std::vector<P> kept(corners.begin(), corners.end());
    for (std::size_t side = 0; side < 4 && !kept.empty(); ++side) {
        std::vector<P> next;
        P last = kept.back();
        double before = depths(last, box)[side];
        for (const P p : kept) {
            const double depth = depths(p, box)[side];
            if (before >= 0 && depth < 0) next.push_back(leaving(last, before, p, depth));
            if (before < 0 && depth >= 0) next.push_back(leaving(p, depth, last, before));
            if (depth >= 0) next.push_back(p);
            last = p;
            before = depth;
        }
        kept = std::move(next);
    }
    return kept;
}

}  // namespace quv::geom
