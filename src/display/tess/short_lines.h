#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "model/point.h"

namespace quv::tess {

/// Finds short lines that look alike, so that only one of them has to be drawn. Two lines look
/// alike if they lead from the same cell of a grid to the same other cell.
class ShortLines {
  public:
    explicit ShortLines(double cell) : per_cell_(1 / cell) {}

    /// Whether the line from `a` to `b` looks different from all earlier lines that are painted at
    /// the same `depth` (depths.h). Stores the line for later comparisons. A long line always
    /// counts as different.
    bool seen_apart(P a, P b, std::uint32_t depth = 0) {
        const P from = cell_at(a), to = cell_at(b);
        if (!(std::abs(to.x - from.x) + std::abs(to.y - from.y) < 8)) return true;
        if (2 * count_ >= seen_.size()) grow();
        const bool goes_on = from.x < to.x || (from.x == to.x && from.y <= to.y);
        const std::uint64_t line = goes_on ? mark(from, to, depth) : mark(to, from, depth);
        std::uint64_t& place = place_of(line);
        if (place == line) return false;
        place = line;
        ++count_;
        return true;
    }

  private:
    P cell_at(P p) const { return {std::floor(p.x * per_cell_), std::floor(p.y * per_cell_)}; }
    /// Returns a hash value for a line from one cell to another; never 0. Two different lines
    /// practically never have the same value.
    static std::uint64_t mark(P from, P to, std::uint32_t depth) {
        auto mark = static_cast<std::uint64_t>(depth);
        for (const double d : {from.x, from.y, to.x, to.y}) {
            // 0 and -0 are equal, but have different bits. Adding 0 turns -0 into 0.
            mark = (mark ^ std::bit_cast<std::uint64_t>(d + 0.0)) * 0x9E3779B97F4A7C15u;
            mark ^= mark >> 32;
        }
        return std::max<std::uint64_t>(mark, 1);
    }
    /// Returns the place of a line in the hash table, or the free place for it.
    std::uint64_t& place_of(std::uint64_t line) {
        std::size_t at = line & (seen_.size() - 1);
        while (seen_[at] != 0 && seen_[at] != line) at = (at + 1) & (seen_.size() - 1);
        return seen_[at];
    }
    void grow() {
        const auto before = std::exchange(
            seen_, std::vector<std::uint64_t>(std::max<std::size_t>(4 * seen_.size(), 64)));
        for (const std::uint64_t line : before) {
            if (line != 0) place_of(line) = line;
        }
    }

    double per_cell_;
    /// Hash table of the lines so far. Its size is a power of two, and at least half of it is free.
    std::vector<std::uint64_t> seen_;
    std::size_t count_ = 0;
};

}  // namespace quv::tess
