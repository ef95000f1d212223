#include "ui/icons/axis.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace quv::icons {
namespace {

constexpr float same = 0.01f;  // units; arrowheads are calculated

/// How far the chosen pixels are from the drawing. Places and distances count, which
/// should rather grow than vanish, the small ones before the large ones, and most of all that equal
/// distances stay equal: the eye sees at once when a mark has left the middle.
float cost(const std::vector<float>& wanted, const std::vector<float>& chosen) {
    constexpr float unequal = 3, smaller = 3;
    const auto square = [](float x) { return x * x; };
    float sum = 0;
    for (std::size_t i = 0; i < wanted.size(); ++i) {
        sum += square(chosen[i] - wanted[i]);
        if (i == 0) continue;
        const float gap = wanted[i] - wanted[i - 1], shown = chosen[i] - chosen[i - 1];
        sum += square(shown - gap) * (shown < gap ? smaller : 1) / std::max(gap, 1.0f);
        for (std::size_t j = 1; j < i; ++j) {
            if (std::abs(wanted[j] - wanted[j - 1] - gap) < same)
                sum += unequal * square(chosen[j] - chosen[j - 1] - shown);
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
    // Each edge has a whole pixel on either side: all choices are tried.
    constexpr std::size_t most = 12;
    const std::size_t count = edges_.size(), tried = std::min(count, most);
    std::vector<float> wanted, lower, chosen(count);
    for (const Edge& edge : edges_) {
        const float middle = edge.pen % 2 == 1 ? 0.5f : 0;
        wanted.push_back(edge.at * scale_);
        lower.push_back(std::floor(wanted.back() - middle) + middle);
    }
    float least = std::numeric_limits<float>::infinity();
    for (std::uint32_t choice = 0; choice < 1u << tried; ++choice) {
        for (std::size_t i = 0; i < count; ++i) {
            const bool up = i < tried ? choice >> i & 1 : wanted[i] - lower[i] >= 0.5f;
            chosen[i] = lower[i] + (up ? 1.0f : 0.0f);
        }
        const float now = cost(wanted, chosen);
        if (now >= least) continue;
        least = now;
        for (std::size_t i = 0; i < count; ++i) edges_[i].pixel = chosen[i];
    }
}

float Axis::operator()(float at) const {
    if (edges_.empty()) return at * scale_;
    const auto next = std::ranges::lower_bound(edges_, at, {}, &Edge::at);
    if (next == edges_.begin()) return next->pixel + (at - next->at) * scale_;
    const Edge& before = next[-1];
    if (next == edges_.end()) return before.pixel + (at - before.at) * scale_;
    const float share = (at - before.at) / (next->at - before.at);
    return before.pixel + (next->pixel - before.pixel) * share;
}

}  // namespace quv::icons
