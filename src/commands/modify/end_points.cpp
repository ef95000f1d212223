#include "commands/modify/end_points.h"

#include "base/numbers.h"

namespace quv::commands {

EndPoints::EndPoints(std::span<const End> ends) {
    // Cells wider than any two touching ends are apart: at most four to look at.
    double widest = 0;
    for (const End& end : ends) {
        if (finite(end.p)) widest = std::max(widest, touching_distance(end.p));
    }
    width_ = std::max(4 * widest, 1e-6);
    if (!ends.empty()) gone_.resize(ends.back().piece + 1);
    for (const End& end : ends) {
        cells_[{number(end.p.x), number(end.p.y)}].ends.push_back(end);
    }
}

std::int64_t EndPoints::number(double coordinate) const {
    // Far from the limits, where a loop over neighbours could not end.
    constexpr double largest = 4e18;
    return saturate<std::int64_t>(std::clamp(std::floor(coordinate / width_), -largest, largest));
}

}  // namespace quv::commands
