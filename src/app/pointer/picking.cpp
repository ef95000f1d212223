#include "app/pointer/picking.h"

#include <algorithm>

#include "app/pointer/segments_near.h"
#include "base/tasks.h"
#include "model/geometry/geom.h"

namespace quv::picking {
namespace {

struct Found {
    double away;
    EntityIndex index;
};

double shown_tolerance(const View& view) { return view.pixels(0.2); }

/// Measures objects at the pointer. Only what is near enough has to be exact.
class Measure {
  public:
    explicit Measure(const Question& question, double share = 1)
        : q_(question),
          whole_(share == 1),
          reach_(share * q_.space.view.pixels(aperture)),
          tolerance_(shown_tolerance(q_.space.view)),
          styles_(q_.space.scene.styles(q_.space.doc)) {}

    double reach() const { return reach_; }
    BBox box() const { return BBox::around(q_.at, q_.at).grown(reach_); }

    double distance_to(const Entity& entity) const {
        if (entity.kind() == GeomKind::Insert) return to_reference(entity);
        if (entity.hatch() || entity.as<Wipeout>()) return to_area(entity);
        if (!entity.props.present()) {
            if (const Line* line = entity.as<Line>()) {
                return geom::distance_to_segment(q_.at, line->a, line->b);
            }
            if (const Pline* pline = entity.as<Pline>()) return to_polyline(*pline);
        }
        return tess::distance_to(entity, styles_, q_.at, tolerance_);
    }

  private:
    /// What lies on an area or along its edge is meant first, if it is near at all.
    double to_area(const Entity& entity) const {
        const double away = tess::distance_to(entity, styles_, q_.at, tolerance_);
        return away > reach_ ? away : whole_ ? reach_ : nowhere;
    }
    static constexpr double nowhere = std::numeric_limits<double>::infinity();

    double to_reference(const Entity& entity) const {
        double nearest = nowhere;
        for (const Entity& piece :
             q_.blocks.explode_inserts_in_rect(q_.space.doc, styles_, entity, box())) {
            if (piece.kind() != GeomKind::Insert) nearest = std::min(nearest, distance_to(piece));
        }
        return nearest;
    }
    double to_polyline(const Pline& pline) const {
        double nearest = nowhere;
        for_each_segment_near(pline, q_.at, reach_, [&](const PathSeg& segment) {
            const P foot = segment.at(path::nearest_param({&segment, 1}, q_.at));
            nearest = std::min(nearest, distance(q_.at, foot));
        });
        return nearest;
    }

    const Question& q_;
    bool whole_;
    double reach_, tolerance_;
    const StyleContext& styles_;
};

/// In a crowd that no eye can tell apart, `most` objects are enough. `share` is how much
/// of the aperture is looked at.
template <class Visit>
void each_at(const Question& q, std::size_t most, double share, Visit&& visit) {
    const Measure measure(q, share);
    std::size_t looked_at = 0;
    q.space.scene.query_visible(q.space.doc, q.filter, measure.box(), [&](EntityIndex index) {
        const double away = measure.distance_to(*q.space.doc.entity(index));
        if (away <= measure.reach()) visit(Found{away, index});
        return ++looked_at < most;
    });
}

}  // namespace

std::optional<EntityIndex> nearest(const Question& question) {
    constexpr std::size_t most = 1500;  // with every move of the pointer
    // Close to the pointer there are few even in a crowd, and one of them is the nearest.
    for (const double share : {1.0 / 16, 1.0 / 4, 1.0}) {
        std::optional<Found> best;
        each_at(question, most, share, [&](const Found& found) {
            if (!best || found.away < best->away) best = found;
        });
        if (best) return best->index;
    }
    return {};
}

std::vector<EntityIndex> all_at(const Question& question) {
    constexpr std::size_t most = 4000;
    std::vector<Found> all;
    each_at(question, most, 1, [&](const Found& found) { all.push_back(found); });
    std::ranges::stable_sort(all, {}, &Found::away);
    std::vector<EntityIndex> indices(all.size());
    std::ranges::transform(all, indices.begin(), &Found::index);
    return indices;
}

std::vector<EntityIndex> in_window(const Space& space, KindFilter filter, const BBox& window,
                                   Window kind) {
    std::vector<EntityIndex> taken, touched;
    space.scene.query_visible(space.doc, filter, window, [&](EntityIndex index) {
        const bool endless = space.scene.construction_lines().contains(index);
        const bool inside = !endless && window.contains(space.scene.bounds(index));
        if (inside || kind == Window::Crossing) (inside ? taken : touched).push_back(index);
        return true;
    });
    // Only objects at the edge of the window need a closer look.
    const StyleContext& styles = space.scene.styles(space.doc);
    const double tolerance = shown_tolerance(space.view);
    std::vector<std::uint8_t> meets(touched.size());
    tasks::for_each_index(
        touched.size(),
        [&](std::size_t i) {
            meets[i] = tess::meets(*space.doc.entity(touched[i]), styles, window, tolerance);
        },
        256);
    for (std::size_t i = 0; i < touched.size(); ++i) {
        if (meets[i]) taken.push_back(touched[i]);
    }
    std::ranges::sort(taken);
    return taken;
}

}  // namespace quv::picking
