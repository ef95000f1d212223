#pragma once

#include <limits>
#include <optional>

#include "app/pointer/object_snap.h"

// How object snap compares the points that objects offer.
namespace quv {

/// What comes before the distance when points are compared.
enum class Rank : std::uint8_t {
    Usual,
    Faint,   // what nobody sees as a point
    Erected  // on a perpendicular through the last point
};

/// How a point is offered.
struct Offer {
    Rank rank = Rank::Usual;
    bool under_pointer = false;  // by a curve that runs there
    std::optional<P> from = {};
};

/// Keeps the best point of all that it is offered.
class BestSnap {
  public:
    explicit BestSnap(const SnapQuestion& question) : q_(question) {}

    bool wants(SnapKind kind) const { return (q_.modes & mode_bit(kind)) != 0; }
    void offer(SnapKind kind, P at, const Offer& how = {}) {
        if (!wants(kind)) return;
        const double away = distance(at, q_.pointer);
        const bool any_distance = q_.chosen && how.under_pointer;
        if (!(away <= (any_distance ? std::numeric_limits<double>::max() : q_.aperture))) return;
        if (q_.chosen && kind == SnapKind::Perpendicular && is_base(at)) return;
        constexpr SnapModes sliding = mode_bit(SnapKind::Nearest) | mode_bit(SnapKind::Extension) |
                                      mode_bit(SnapKind::Parallel);
        // Ends are meant more often than what lies beside them. Points that slide
        // along a line are always near, so they must not cover those that stand.
        double score = away;
        if (kind == SnapKind::Endpoint) score -= 0.2 * q_.aperture;
        if (mode_bit(kind) & sliding) score += 0.5 * q_.aperture;
        if (best_ && (how.rank > rank_ || (how.rank == rank_ && score >= score_ - 1e-12))) return;
        best_ = Snap{at, kind, how.from};
        rank_ = how.rank;
        score_ = score;
    }
    const std::optional<Snap>& best() const { return best_; }

  protected:
    /// Whether nobody could tell a place from the last point.
    bool is_base(P at) const { return q_.base && distance(at, *q_.base) <= q_.aperture / 100; }

    const SnapQuestion& q_;

  private:
    std::optional<Snap> best_;
    Rank rank_{};
    double score_ = 0;
};

/// The middle of the area that a closed polyline encloses.
std::optional<P> area_center(const Pline& pline);

/// What objects offer away from their outlines.
void offer_from_afar(BestSnap& best, const SnapQuestion& question, const ObjectsAround& objects);

}  // namespace quv
