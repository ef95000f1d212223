#include "formats/output/outline.h"

#include <algorithm>
#include <utility>

namespace quv::output {
namespace {

struct Side {
    P from, to;
};

std::pair<double, double> order(P p) { return {p.x, p.y}; }

/// Returns those sides of the triangles that lie on the outline of the whole area. A side between
/// two neighbouring triangles is found twice, once in each triangle, and with opposite directions.
/// Both copies are dropped.
std::vector<Side> outer_sides(std::span<const P> corners) {
    std::vector<Side> sides;
    for (std::size_t i = 0; i < corners.size(); ++i) {
        const P next = corners[i % 3 == 2 ? i - 2 : i + 1];
        if (corners[i] != next) sides.push_back({corners[i], next});
    }
    std::ranges::sort(sides, {}, [](const Side& side) {
        const auto from = order(side.from), to = order(side.to);
        return from < to ? std::pair(from, to) : std::pair(to, from);
    });
    std::vector<Side> outer;
    for (const Side& side : sides) {
        if (!outer.empty() && outer.back().from == side.to && outer.back().to == side.from) {
            outer.pop_back();
        } else {
            outer.push_back(side);
        }
    }
    return outer;
}

}  // namespace

std::vector<std::vector<P>> outline_of(std::span<const P> corners) {
    std::vector<Side> sides = outer_sides(corners);
    const auto start = [](const Side& side) { return order(side.from); };
    std::ranges::sort(sides, {}, start);
    std::vector<bool> taken(sides.size());
    // Returns a side that begins at `p`, and marks it as taken. At each point, as many sides begin
    // as end. So a way along the sides always leads back to its first point.
    const auto take_from = [&](P p) {
        auto i = static_cast<std::size_t>(std::ranges::lower_bound(sides, order(p), {}, start) -
                                          sides.begin());
        while (taken[i]) ++i;
        taken[i] = true;
        return sides[i];
    };
    std::vector<std::vector<P>> loops;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        if (taken[i]) continue;
        std::vector<P>& loop = loops.emplace_back();
        for (P p = sides[i].from; loop.empty() || p != loop.front(); p = take_from(p).to) {
            loop.push_back(p);
        }
    }
    return loops;
}

}  // namespace quv::output
