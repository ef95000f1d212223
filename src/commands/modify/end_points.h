#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "model/geometry/geom.h"

namespace quv::commands {

/// Returns the largest distance at which the ends of two lines or paths still count as one point.
/// This is a millionth of a unit, and more for large coordinates, which are less exact.
inline double touching_distance(P p) { return (length(p) * 0.001 + 1) * 1e-6; }
inline bool touch(P a, P b) {
    return distance(a, b) <= std::max(touching_distance(a), touching_distance(b));
}

/// Stores the ends of many paths, and finds the paths that end at a given point. These paths are
/// called pieces, because JOIN makes longer paths from them. A grid holds the ends, so that a
/// search doesn't compare all of them.
class EndPoints {
  public:
    struct End {
        P p;
        std::uint32_t piece;
    };
    /// Stores the ends of all pieces, which are the paths to join. `ends` must be sorted by
    /// `End::piece`, the index of the piece.
    explicit EndPoints(std::span<const End> ends);

    void remove(std::uint32_t piece) { gone_[piece] = true; }
    bool has(std::uint32_t piece) const { return !gone_[piece]; }

    /// A piece that `best_at` has found, because one of its ends touches the given point. `gap` is
    /// the distance between this end and the point.
    struct Meeting {
        double gap;
        std::uint32_t piece;

        /// Whether a chain of pieces should go on with this piece rather than with `other`. The
        /// piece with the nearer end is better. If the distances differ by less than `rounding`,
        /// the piece with the lower index is better.
        bool comes_before(const Meeting& other, double rounding) const {
            return std::abs(gap - other.gap) > rounding ? gap < other.gap : piece < other.piece;
        }
    };
    /// Returns the next piece for a chain of pieces that ends at `point`. This is the piece whose
    /// end is nearest to this point. Leaves out removed pieces, and pieces for which `accept`
    /// returns false.
    template <class Accept>
    std::optional<Meeting> best_at(P point, const Accept& accept);
    std::optional<Meeting> best_at(P point) {
        return best_at(point, [](std::uint32_t) { return true; });
    }
    /// Whether pieces other than `piece` have at least `count` ends that touch `point`. Several
    /// threads may call this function at once.
    bool meets_others(P point, std::uint32_t piece, std::size_t count) const {
        return !visit_cells(point, [&](std::size_t cell) {
            const auto is_last = [&](const End& end) {
                return end.piece != piece && has(end.piece) && touch(end.p, point) && --count == 0;
            };
            return std::none_of(ends_.data() + first_of_cell_[cell],
                                ends_.data() + first_of_cell_[cell + 1], is_last);
        });
    }
    /// Removes all pieces that have an end at `point` from this index. Calls `use(piece)` for each
    /// of them.
    template <class Use>
    void take_all_at(P point, const Use& use) {
        visit_cells(point, [&](std::size_t cell) {
            for (std::uint32_t i = first_of_cell_[cell]; i < first_of_cell_[cell + 1]; ++i) {
                const End& end = ends_[i];
                if (!has(end.piece) || !touch(end.p, point)) continue;
                remove(end.piece);
                use(end.piece);
            }
            return true;
        });
    }

  private:
    std::int64_t number(double coordinate) const;
    std::size_t cell(std::int64_t x, std::int64_t y) const {
        const auto mixed = static_cast<std::uint64_t>(x) * 0x9e3779b97f4a7c15 ^
                           static_cast<std::uint64_t>(y) * 0xc2b2ae3d27d4eb4f;
        return (mixed ^ mixed >> 32) & (first_remaining_.size() - 1);
    }
    /// Calls `visit(cell)` for each grid cell that may have ends which touch a point. Stops and
    /// returns false as soon as `visit` returns false. Otherwise returns true.
    template <class Visit>
    bool visit_cells(P point, const Visit& visit) const;

    double width_ = 1;
    // The ends of all pieces, sorted by the number of their grid cell, and within a cell by piece.
    // This number is a hash value, so two distant cells may have the same number. Their ends are
    // then mixed. This does no harm, because each search also compares distances.
    std::vector<End> ends_;
    // For each cell of the grid, the index in `ends_` of the first end that lies in this cell.
    std::vector<std::uint32_t> first_of_cell_;
    // For each cell of the grid, the index in `ends_` at which searches begin. All ends before this
    // index that lie in the cell belong to removed pieces.
    std::vector<std::uint32_t> first_remaining_;
    std::vector<std::uint8_t> gone_;
};

template <class Visit>
bool EndPoints::visit_cells(P point, const Visit& visit) const {
    const double reach = 1.01 * touching_distance(point);
    // `reach` grows with the distance of the point from the origin. If it exceeds the width of a
    // cell, the point lies far beyond all stored ends and touches none of them.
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
    const double rounding = geom::point_tolerance({point});
    std::optional<Meeting> best;
    visit_cells(point, [&](std::size_t cell) {
        const std::uint32_t last = first_of_cell_[cell + 1];
        std::uint32_t& next = first_remaining_[cell];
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
