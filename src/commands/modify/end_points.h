#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "model/geometry/geom.h"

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

    struct Meeting {
        double gap;
        std::uint32_t piece;

        /// Nearer ends come first; of those equally near but for rounding, the earlier piece.
        bool comes_before(const Meeting& other, double rounding) const {
            return std::abs(gap - other.gap) > rounding ? gap < other.gap : piece < other.piece;
        }
    };
    /// The remaining piece that `accept` takes with the end that touches this point best.
    template <class Accept>
    std::optional<Meeting> best_at(P point, const Accept& accept);
    std::optional<Meeting> best_at(P point) {
        return best_at(point, [](std::uint32_t) { return true; });
    }
    /// Whether another piece has an end there; several threads may ask.
    bool meets_another(P point, std::uint32_t piece) const {
        return !visit_cells(point, [&](std::size_t cell) {
            const auto touches = [&](const End& end) {
                return end.piece != piece && has(end.piece) && touch(end.p, point);
            };
            return std::none_of(ends_.data() + first_[cell], ends_.data() + first_[cell + 1],
                                touches);
        });
    }

  private:
    std::int64_t number(double coordinate) const;
    std::size_t cell(std::int64_t x, std::int64_t y) const {
        const auto mixed = static_cast<std::uint64_t>(x) * 0x9e3779b97f4a7c15 ^
                           static_cast<std::uint64_t>(y) * 0xc2b2ae3d27d4eb4f;
        return (mixed ^ mixed >> 32) & (left_.size() - 1);
    }
    /// Until `visit(cell)` says no; whether it never did.
    template <class Visit>
    bool visit_cells(P point, const Visit& visit) const;

    double width_ = 1;
    // One list by cells, and by pieces within each. Distant cells may share a place: who
    // looks there compares distances anyway.
    std::vector<End> ends_;
    std::vector<std::uint32_t> first_;  // of each cell, and the end
    std::vector<std::uint32_t> left_;   // the ends of a cell before belong to pieces that are gone
    std::vector<std::uint8_t> gone_;
};

template <class Visit>
bool EndPoints::visit_cells(P point, const Visit& visit) const {
    const double reach = 1.01 * touching_distance(point);
    // Farther out than every end: a search there would cross endless empty cells.
    if (!(reach <= width_)) return true;
    for (std::int64_t x = number(point.x - reach); x <= number(point.x + reach); ++x) {
        for (std::int64_t y = number(point.y - reach); y <= number(point.y + reach); ++y) {
            if (!visit(cell(x, y))) return false;
        }
    }
    return true;
}

template <class Accept>
std::optional<EndPoints::Meeting> EndPoints::best_at(P point, const Accept& accept) {
    const double rounding = geom::closeness({point});
    std::optional<Meeting> best;
    visit_cells(point, [&](std::size_t cell) {
        const std::uint32_t last = first_[cell + 1];
        std::uint32_t& next = left_[cell];
        while (next < last && !has(ends_[next].piece)) ++next;
        for (std::uint32_t i = next; i < last; ++i) {
            const End& end = ends_[i];
            if (best && best->gap <= rounding && end.piece >= best->piece) break;
            if (!has(end.piece) || !touch(end.p, point)) continue;
            const Meeting meeting{distance(end.p, point), end.piece};
            if (best && !meeting.comes_before(*best, rounding)) continue;
            if (accept(end.piece)) best = meeting;
        }
        return true;
    });
    return best;
}

}  // namespace quv::commands
