#include "commands/modify/end_points.h"

#include <algorithm>
#include <bit>

#include "base/numbers.h"
#include "base/tasks.h"

namespace quv::commands {

EndPoints::EndPoints(std::span<const End> ends) {
    // The cells of the grid are wider than the largest distance at which two ends still touch. So a
    // search around a point visits four cells at most.
    double widest = 0;
    for (const End& end : ends) {
        if (finite(end.p)) widest = std::max(widest, touching_distance(end.p));
    }
    width_ = std::max(4 * widest, 1e-6);
    if (!ends.empty()) gone_.resize(ends.back().piece + 1);

    first_remaining_.resize(std::bit_ceil(ends.size() + 1));
    std::vector<std::uint32_t> cells(ends.size());
    constexpr std::size_t slice = 4096;
    tasks::for_each_index(
        ends.size(),
        [&](std::size_t i) { cells[i] = cell(number(ends[i].p.x), number(ends[i].p.y)); }, slice);
    first_of_cell_.resize(first_remaining_.size() + 1);
    for (const std::uint32_t cell : cells) ++first_of_cell_[cell + 1];
    for (std::size_t cell = 0; cell < first_remaining_.size(); ++cell)
        first_of_cell_[cell + 1] += first_of_cell_[cell];
    std::copy(first_of_cell_.begin(), first_of_cell_.end() - 1, first_remaining_.begin());
    ends_.resize(ends.size());
    for (std::size_t i = 0; i < ends.size(); ++i) ends_[first_remaining_[cells[i]]++] = ends[i];
    std::copy(first_of_cell_.begin(), first_of_cell_.end() - 1, first_remaining_.begin());
}

std::int64_t EndPoints::number(double coordinate) const {
    // Keeps the number of the cell below the largest 64-bit integer. Otherwise a loop over
    // neighbouring cells would overflow.
    constexpr double largest = 4e18;
    return saturate<std::int64_t>(std::clamp(std::floor(coordinate / width_), -largest, largest));
}

}  // namespace quv::commands
