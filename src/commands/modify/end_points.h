#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <unordered_map>
#include <vector>

#include "model/point.h"

namespace quv::commands {

/// Whether two ends count as one point: a millionth of a unit, and more where
/// coordinates are so large that they no longer hold that.
inline double touching_distance(P p) { return (length(p) * 0.001 + 1) * 1e-6; }
inline bool touch(P a, P b) {
    return distance(a, b) <= std::max(touching_distance(a), touching_distance(b));
}

/// The ends of many pieces on a grid, so that what continues a chain is found
/// without looking at all of them.
class EndPoints {
  public:
    struct End {
        P p;
        std::uint32_t piece;
    };
    /// With the pieces in ascending order.
    explicit EndPoints(std::span<const End> ends);

    void remove(std::uint32_t piece) { gone_[piece] = true; }
    bool has(std::uint32_t piece) const { return !gone_[piece]; }

    /// The first remaining piece with an end at this point that `accept` takes.
    template <class Accept>
    std::optional<std::uint32_t> first_at(P point, const Accept& accept);
    std::optional<std::uint32_t> first_at(P point) {
        return first_at(point, [](std::uint32_t) { return true; });
    }

  private:
    struct Place {
        std::int64_t x, y;
        friend bool operator==(Place, Place) = default;
    };
    struct Hash {
        std::size_t operator()(Place place) const {
            const auto mixed = static_cast<std::uint64_t>(place.x) * 0x9e3779b97f4a7c15 ^
                               static_cast<std::uint64_t>(place.y) * 0xc2b2ae3d27d4eb4f;
            return mixed ^ mixed >> 32;
        }
    };
    struct Cell {
        std::vector<End> ends;
        std::size_t first = 0;  // the ones before belong to pieces that are gone
    };
    std::int64_t number(double coordinate) const;

    double width_ = 1;
    std::unordered_map<Place, Cell, Hash> cells_;
    std::vector<bool> gone_;
};

template <class Accept>
std::optional<std::uint32_t> EndPoints::first_at(P point, const Accept& accept) {
    std::optional<std::uint32_t> best;
    const double reach = 1.01 * touching_distance(point);
    // Farther out than every end: a search there would cross endless empty cells.
    if (!(reach <= width_)) return best;
    for (std::int64_t x = number(point.x - reach); x <= number(point.x + reach); ++x) {
        for (std::int64_t y = number(point.y - reach); y <= number(point.y + reach); ++y) {
            const auto found = cells_.find({x, y});
            if (found == cells_.end()) continue;
            Cell& cell = found->second;
            while (cell.first < cell.ends.size() && !has(cell.ends[cell.first].piece)) {
                ++cell.first;
            }
            for (std::size_t i = cell.first; i < cell.ends.size(); ++i) {
                const End& end = cell.ends[i];
                if (best && end.piece >= *best) break;
                if (has(end.piece) && touch(end.p, point) && accept(end.piece)) best = end.piece;
            }
        }
    }
    return best;
}

}  // namespace quv::commands
