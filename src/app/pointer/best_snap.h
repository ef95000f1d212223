#pragma once

#include <limits>
#include <optional>

#include "app/pointer/object_snap.h"

// How object snap chooses between the points that objects offer. Each point has a rank and a score.
// The best rank wins, and the lowest score among points of this rank. The score is the distance to
// the pointer, but ends of lines count as nearer, and points that slide along a line with the
// pointer count as farther.
//
// Example: the pointer snaps within 10 pixels, and it is on a line, 6 pixels from its end. The end
// has the score 6 - 2 = 4. The nearest point of the line has 0 + 5 = 5. So the pointer snaps to the
// end.
namespace quv {

/// The ranks of points, the best one first.
enum class Rank : std::uint8_t {
    Usual,
    /// For points that users hardly see: vertices of polylines that look like curves, and edges of
    /// wipeouts.
    Faint,
    /// For end points that make a new line perpendicular to the existing line on which it starts.
    Erected
};

/// What is known about a point besides its kind and place.
struct Offer {
    Rank rank = Rank::Usual;
    bool under_pointer = false;  // whether the object of this point lies under the pointer
    /// The start of the dashed line that the canvas draws to the snap point; nothing if it draws no
    /// such line.
    std::optional<P> from = {};
};

/// Chooses between the possible snap points: each is passed to `offer`, and the best one is kept.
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
        // Users mean the end of a line more often than another point of the line that is equally
        // near, so ends count as nearer. The points of Nearest, Extension and Parallel slide along
        // a line with the pointer, so they are always near it. They count as farther, so that they
        // don't win against fixed points.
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
    /// Whether a place is practically the same as the command's base point.
    bool is_base(P at) const { return q_.base && distance(at, *q_.base) <= q_.aperture / 100; }

    const SnapQuestion& q_;

  private:
    std::optional<Snap> best_;
    Rank rank_{};
    double score_ = 0;
};

/// Returns the centroid of the area that a closed polyline encloses; nothing if there is no area.
std::optional<P> area_center(const Pline& pline);

/// Offers points that lie away from the outlines of objects, such as centres and the extensions of
/// lines.
void offer_from_afar(BestSnap& best, const SnapQuestion& question, const ObjectsAround& objects);

}  // namespace quv
