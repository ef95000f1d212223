#include "ui/icons/axis.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <span>

namespace quv::icons {
namespace {

using Edge = Axis::Edge;

// Positions and distances count as equal if they differ by less than this, in 24ths of the icon's
// width. The calculated points of arrowheads have rounding errors.
constexpr float same = 0.01f;

float square(float x) { return x * x; }

/// Returns how much an icon is distorted if its edges move to the positions `Edge::chosen`. Two
/// equal distances that become different add most, because users notice at once if something is no
/// longer centred.
float cost(std::span<const Edge> edges) {
    constexpr float unequal = 3, smaller = 3, vanished = 3;
    float sum = 0;
    for (std::size_t i = 0; i < edges.size(); ++i) {
        const Edge& edge = edges[i];
        sum += square(edge.chosen - edge.wanted);
        if (i == 0) continue;
        const Edge& before = edges[i - 1];
        const float gap = edge.wanted - before.wanted, shown = edge.chosen - before.chosen;
        sum += square(shown - gap) * (shown < gap ? smaller : 1) / std::max(gap, 1.0f);
        const float covered = static_cast<float>(before.pen + edge.pen) / 2;
        if (gap > covered + 0.3f && shown < covered + 0.5f) sum += vanished;
        for (std::size_t j = 1; j < i; ++j) {
            if (std::abs(edges[j].wanted - edges[j - 1].wanted - gap) < same)
                sum += unequal * square(edges[j].chosen - edges[j - 1].chosen - shown);
        }
    }
    return sum;
}

}  // namespace

void Axis::add(float at, int pen) {
    const auto found = std::ranges::lower_bound(edges_, at - same, {}, &Edge::at);
    if (found != edges_.end() && found->at < at + same) {
        found->pen = std::max(found->pen, pen);
    } else {
        edges_.insert(found, {at, pen});
    }
}

void Axis::settle(float pixels_per_unit) {
    scale_ = pixels_per_unit;
    std::vector<float> lower;
    for (Edge& edge : edges_) {
        const float middle = edge.pen % 2 == 1 ? 0.5f : 0;
        edge.wanted = edge.at * scale_;
        lower.push_back(std::floor(edge.wanted - middle) + middle);
    }
    // Each edge can move down or up to the next position at which it fills whole pixels. All
    // combinations are tried for up to 12 edges; further edges are only rounded.
    constexpr std::size_t most_edges = 12;
    std::vector<Edge> tried = edges_;
    float least = std::numeric_limits<float>::infinity();
    for (std::uint32_t choice = 0; choice < 1u << std::min(tried.size(), most_edges); ++choice) {
        for (std::size_t i = 0; i < tried.size(); ++i) {
            const bool up = i < most_edges ? choice >> i & 1 : tried[i].wanted - lower[i] >= 0.5f;
            tried[i].chosen = lower[i] + (up ? 1.0f : 0.0f);
        }
        if (const float now = cost(tried); now < least) {
            least = now;
            edges_ = tried;
        }
    }
}

float Axis::operator()(float at) const {
    if (edges_.empty()) return at * scale_;
    const auto next = std::ranges::lower_bound(edges_, at, {}, &Edge::at);
    if (next == edges_.begin()) return next->chosen + (at - next->at) * scale_;
    const Edge& before = next[-1];
    if (next == edges_.end()) return before.chosen + (at - before.at) * scale_;
    const float share = (at - before.at) / (next->at - before.at);
    return before.chosen + (next->chosen - before.chosen) * share;
}

}  // namespace quv::icons
