/*
 * Sorts lines and boxes into connected groups with a grid and a union-find forest. Adding an item
 * turns its part in the window into cells, and each newly entered cell joins it to the items noted
 * in or beside that cell. A group's bounding box is current only at its root, so readers and
 * writers of a box look up the root first.
 */
#include "display/search/clusters.h"

#include <algorithm>
#include <cmath>

#include "model/geometry/clip.h"

// Things that pass through the same cell of a grid, or through neighbouring ones, belong together.
namespace quv::hatch {
namespace {

constexpr std::uint32_t nothing = ~0U;
constexpr double most_cells = 2048;  // along each side

}  // namespace

// A permitted gap spans at most half a cell. A window 4096 wide with tolerance 0.5 gets cells of
// 2, not 1, which bounds the memory for the grid.
double Clusters::cell_for(const BBox& window, double tolerance) {
    return std::max({2 * tolerance, window.width() / most_cells, window.height() / most_cells});
}

// The two extra columns and rows are a margin, so that pass() needs no bounds checks. cell_ must
// be initialized before columns_ and last_, whose sizes depend on it.
Clusters::Clusters(const BBox& window, double tolerance, std::size_t items)
    : window_(window),
      tolerance_(tolerance),
      cell_(cell_for(window, tolerance)),
      columns_(cells_in(window.width()) + 2),
      last_(columns_ * (cells_in(window.height()) + 2), nothing),
      items_(items) {
    for (std::uint32_t i = 0; i < items; ++i) items_[i].joined = i;
}

// The extra cell takes points on the far edge: length 10 with cells of 1 gives 11.
std::size_t Clusters::cells_in(double length) const {
    return static_cast<std::size_t>(length / cell_) + 1;
}

std::size_t Clusters::cell_at(P p) const {
    const auto along = [&](double way, double whole) {
        return static_cast<std::size_t>(std::clamp(way, 0.0, whole) / cell_) + 1;
    };
    return along(p.y - window_.min.y, window_.height()) * columns_ +
           along(p.x - window_.min.x, window_.width());
}

void Clusters::add_line(std::uint32_t item, P from, P to) {
    const auto part = geom::clip_line(from, to, window_);
    if (!part) return;
    const auto [start, end] = *part;
    items_[first_of(item)].box.add(BBox::around(start, end));
    // Steps of half a cell leave the other half for the gaps.
    const P way = end - start;
    const double steps = std::ceil(2 * std::max(std::abs(way.x), std::abs(way.y)) / cell_);
    // Cell 0 lies in the margin, so it never equals a result of cell_at().
    std::size_t before = 0;
    for (double i = 0; i <= steps; ++i) {
        // Taking `end` directly also avoids 0 / 0 for a line of length zero.
        const std::size_t cell = cell_at(i == steps ? end : start + way * (i / steps));
        if (cell != before) pass(item, cell);
        before = cell;
    }
}

void Clusters::add_box(std::uint32_t item, const BBox& box) {
    const BBox part = box.common(window_);
    if (!part.valid()) return;
    items_[first_of(item)].box.add(part);
    const std::size_t first = cell_at(part.min), last = cell_at(part.max);
    for (std::size_t row = first; row <= last; row += columns_) {
        // The remainder is the width in columns: with 13 columns, cells 14 to 42 differ by 28, so
        // each row covers 2 + 1 cells.
        for (std::size_t cell = row; cell <= row + (last - first) % columns_; ++cell)
            pass(item, cell);
    }
}

void Clusters::pass(std::uint32_t item, std::size_t cell) {
    if (last_[cell] == item) return;
    for (const std::size_t row : {cell - columns_, cell, cell + columns_}) {
        for (const std::size_t near : {row - 1, row, row + 1}) {
            if (last_[near] != nothing && last_[near] != item) join(item, last_[near]);
        }
    }
    // One number per cell is enough, because the item overwritten here has just been joined to
    // this one.
    last_[cell] = item;
}

// Finds the root, which is joined with itself, and shortens the path for later lookups on the way.
std::uint32_t Clusters::first_of(std::uint32_t item) {
    while (items_[item].joined != item) {
        items_[item].joined = items_[items_[item].joined].joined;
        item = items_[item].joined;
    }
    return item;
}

void Clusters::join(std::uint32_t item, std::uint32_t other) {
    item = first_of(item);
    other = first_of(other);
    if (item == other) return;
    items_[item].joined = other;
    items_[other].box.add(items_[item].box);
}

bool Clusters::reach_around(P point, std::uint32_t item) {
    return items_[first_of(item)].box.grown(tolerance_).contains(point);
}

}  // namespace quv::hatch
