/*
 * Answers how near a point or segment comes to a loop. The constructor builds an index over the
 * boxes of the edges, and both questions go through any_near, which measures only edges whose
 * boxes come near and stops at the first that passes the test.
 */
#include "display/search/loop_edges.h"

#include <algorithm>
#include <limits>

#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

namespace quv::hatch {
namespace {

// Touching counts as crossing, since a product of 0 parts nothing. For lines in a row all products
// are 0, and only the boxes tell whether they overlap.
bool cross_each_other(const Segment& s, const Segment& t) {
    const auto parted = [](const Segment& line, const Segment& other) {
        const P way = line.b - line.a;
        return cross(way, other.a - line.a) * cross(way, other.b - line.a) > 0;
    };
    return !parted(s, t) && !parted(t, s) && BBox::around(s.a, s.b).meets(BBox::around(t.a, t.b));
}

/// Whether two lines cross, or are at most `within` apart.
bool are_near(const Segment& one, const Segment& other, double within) {
    return geom::distance_to_segment(other.a, one.a, one.b) <= within ||
           geom::distance_to_segment(other.b, one.a, one.b) <= within ||
           geom::distance_to_segment(one.a, other.a, other.b) <= within ||
           geom::distance_to_segment(one.b, other.a, other.b) <= within ||
           cross_each_other(one, other);
}

}  // namespace

LoopEdges::LoopEdges(const Loop& loop) : loop_(loop), box_(box_of(loop)) {
    std::vector<BBox> boxes;
    boxes.reserve(loop.size());
    for (std::size_t i = 0; i < loop.size(); ++i) {
        boxes.push_back(BBox::around(loop[i], loop[(i + 1) % loop.size()]));
    }
    index_ = index_over(boxes);
}

template <class Test>
bool LoopEdges::any_near(const BBox& box, double within, const Test& test) const {
    return !index_.query(box.grown(within), [&](std::uint32_t i) {
        return !test(Segment{loop_[i], loop_[(i + 1) % loop_.size()]});
    });
}

double LoopEdges::away(P point, double within) const {
    double least = std::numeric_limits<double>::infinity();
    any_near({point, point}, within, [&](const Segment& edge) {
        least = std::min(least, geom::distance_to_segment(point, edge.a, edge.b));
        return least == 0;
    });
    // The query goes by boxes, which can reach further than the distance: with `within` 1, a
    // corner 0.9 away both ways is found, yet it is 1.27 away.
    return least <= within ? least : std::numeric_limits<double>::infinity();
}

bool LoopEdges::near(const Segment& s, double within) const {
    return any_near(BBox::around(s.a, s.b), within,
                    [&](const Segment& edge) { return are_near(s, edge, within); });
}

}  // namespace quv::hatch
