/*
 * Marks lines on a grid of cells and grows an area from a point until lines stop it. The calls
 * share the marks in the cells and build on each other: first the lines are added, then enclose
 * fills the space around the point, then widen may push further, and meets asks about the area as
 * it stands. Between these steps shore_ carries the cells from which the next growth starts.
 */
#include "display/search/free_space.h"

#include <algorithm>
#include <atomic>
#include <cmath>

#include "model/geometry/clip.h"

namespace quv::hatch {
namespace {

double finest_cell(const BBox& window) {
    constexpr double most_cells = 2048;  // along each side
    return std::max(window.width(), window.height()) / most_cells;
}

}  // namespace

// With a window 2048 wide and high and a tolerance of 6, the finest cell is 1, which is at most 6
// / 3, so cells are 2 wide and there are 1024 + 3 columns. cell_at yields columns 1 to 1025 there,
// which leaves 0 and 1026 to the edge.
FreeSpace::FreeSpace(const BBox& window, double tolerance, Cells& room)
    : window_(window),
      tolerance_(tolerance),
      // Beside a line no small cell is free, either: that closes three of them.
      is_fine_(finest_cell(window) <= tolerance / 3),
      cell_(is_fine_ ? tolerance / 3 : std::max(tolerance, finest_cell(window))),
      columns_(static_cast<std::size_t>(window.width() / cell_) + 3),
      rows_(static_cast<std::size_t>(window.height() / cell_) + 3),
      cells_(room) {
    cells_.assign(columns_ * rows_, 0);
    for (std::size_t i = 0; i < columns_; ++i)
        cells_[i] = cells_[(rows_ - 1) * columns_ + i] = Edge;
    for (std::size_t i = 0; i < rows_; ++i)
        cells_[i * columns_] = cells_[i * columns_ + columns_ - 1] = Edge;
}

std::size_t FreeSpace::cell_at(P p) const {
    const auto along = [&](double way, double whole) {
        return static_cast<std::size_t>(std::clamp(way, 0.0, whole) / cell_) + 1;
    };
    return along(p.y - window_.min.y, window_.height()) * columns_ +
           along(p.x - window_.min.x, window_.width());
}

template <class Visit>
bool FreeSpace::each_cell(const Segment& line, const Visit& visit) const {
    const auto part = geom::clip_line(line.a, line.b, window_);
    if (!part) return true;
    const P start = part->first, way = part->second - start;
    // Somewhat shorter than a cell, so that none passes over one.
    const double steps = std::ceil(std::max(std::abs(way.x), std::abs(way.y)) / cell_) + 1;
    for (double i = 0; i <= steps; ++i) {
        if (!visit(cell_at(start + way * (i / steps)))) return false;
    }
    return true;
}

template <class Visit>
void FreeSpace::each_neighbour(std::size_t cell, const Visit& visit) const {
    for (const std::size_t row : {cell - columns_, cell, cell + columns_}) {
        for (const std::size_t near : {row - 1, row, row + 1}) visit(near);
    }
}

bool FreeSpace::lies_beside_line(std::size_t cell) const {
    std::uint8_t around = 0;
    each_neighbour(cell, [&](std::size_t near) { around |= cells_[near]; });
    return around & Line;
}

bool FreeSpace::is_free(std::size_t cell) const {
    return is_fine_ ? !lies_beside_line(cell) : !(cells_[cell] & Line);
}

void FreeSpace::add(const Segment& line) {
    each_cell(line, [&](std::size_t cell) {
        // Overwrites the whole cell, so a Taken mark would be lost: lines must come before
        // enclose. Threads that share a cell store the same value, so their order doesn't matter.
        std::atomic_ref(cells_[cell]).store(Line, std::memory_order_relaxed);
        return true;
    });
}

bool FreeSpace::enclose(P point) {
    const std::size_t start = cell_at(point);
    cells_[start] |= Taken;
    // Set before the early return, so that widen has a place to start from even when the point is
    // beside a line.
    shore_ = {start};
    // Nobody knows on which side of such a line the point is.
    return lies_beside_line(start) || !flood({start}, true);
}

bool FreeSpace::flood(std::vector<std::size_t> way, bool stop_at_edge) {
    while (!way.empty()) {
        const std::size_t cell = way.back();
        way.pop_back();
        bool is_shore = false;
        // Only steps to the side, none across corners: a line's cells may touch just at their
        // corners, and the flood would slip through there.
        for (const std::size_t next : {cell - 1, cell + 1, cell - columns_, cell + columns_}) {
            if (cells_[next] & Edge && stop_at_edge) return true;
            if (cells_[next] & (Edge | Taken)) continue;
            if (is_free(next)) {
                cells_[next] |= Taken;
                way.push_back(next);
            } else {
                is_shore = true;
            }
        }
        if (is_shore) shore_.push_back(cell);
    }
    return false;
}

std::vector<std::size_t> FreeSpace::spread(double by) {
    std::vector<std::size_t> free;
    // Each pass adds one ring, across lines too: with cells of 2 and a `by` of 5, passes start at
    // 5, 3 and 1, so there are three rings.
    for (; by > 0 && !shore_.empty(); by -= cell_) {
        std::vector<std::size_t> next;
        for (const std::size_t cell : shore_) {
            each_neighbour(cell, [&](std::size_t near) {
                if (cells_[near] & (Edge | Taken)) return;
                cells_[near] |= Taken;
                next.push_back(near);
                if (is_free(near)) free.push_back(near);
            });
        }
        shore_ = std::move(next);
    }
    return free;
}

bool FreeSpace::widen(double by) {
    flood(spread(by), false);
    spread(2 * tolerance_);  // to the lines along it, and those that end there
    return !shore_.empty();
}

bool FreeSpace::meets(const Segment& line) const {
    return !each_cell(line, [&](std::size_t cell) { return !(cells_[cell] & Taken); });
}

}  // namespace quv::hatch
