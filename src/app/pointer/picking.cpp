#include "app/pointer/picking.h"

#include <algorithm>

#include "app/pointer/crowds.h"
#include "app/pointer/segments_near.h"
#include "base/tasks.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"

namespace quv::picking {
namespace {

/// What an object shows near the pointer.
struct Hit {
    double away = std::numeric_limits<double>::infinity();
    P at;                // the nearest place of it
    bool frame = false;  // of a table, through which one sees
};

struct Found : Hit {
    EntityIndex index;
    bool wiped = false;  // a wipeout hides it
};

/// Areas that hold the pointer count as so many pixels away, further than anything else:
/// what lies on an area or along its edge is meant first, if it is near at all.
constexpr double on_area = 2 * aperture;

double shown_tolerance(const View& view) { return view.pixels(pixel_share); }

/// What lies within reach of the pointer.
class Neighbourhood {
  public:
    /// `share` is how much of the aperture is looked at.
    Neighbourhood(const Question& question, double share)
        : q_(question), reach_(share * q_.space.view.pixels(aperture)) {}

    BBox box() const { return BBox::around(q_.at, q_.at).grown(reach_); }

    /// Whether something of an object is here.
    bool add(EntityIndex index) {
        const Entity& entity = *q_.space.doc.entity(index);
        order_ = entity.dorder;
        const Hit hit = entity.as<Insert>() ? to_reference(entity) : to_object(entity);
        if (!std::isfinite(hit.away)) return false;
        found_.push_back({hit, index});
        return true;
    }

    /// What an area hides counts as far away as that area, which is the upper one of both.
    std::vector<Found> take() {
        for (Found& found : found_) {
            for (const Cover& cover : covers_) {
                if (q_.space.doc.entity(found.index)->dorder >= cover.order) continue;
                if (!hides(cover, found.at)) continue;
                found.away = std::max(found.away, on_area_);
                found.wiped |= cover.object.as<Wipeout>() != nullptr;
            }
        }
        return std::move(found_);
    }

  private:
    struct Cover {
        Entity object;
        std::int32_t order;
    };

    Hit to_reference(const Entity& entity) {
        Hit nearest;
        for (const Entity& piece : crowds::pieces_of(entity, styles_, q_.blocks, q_.at, box(),
                                                     Sought::Outlines, tess::Annotations::Apart)) {
            const Hit hit = piece.as<Insert>() ? Hit() : to_object(piece);
            if (hit.away < nearest.away) nearest = hit;
        }
        return nearest;
    }

    Hit to_object(const Entity& entity) {
        const tess::Nearest nearest = nearest_of(entity);
        if (entity.table()) return to_table(entity, nearest);
        if (!(nearest.away <= reach_)) return {};
        const auto area = tess::area_of(entity, styles_);
        if (!area || area->width < narrow_) return {nearest.away, nearest.at};
        if (area->opaque && nearest.away == 0) covers_.push_back({entity, order_});
        return {on_area_ + nearest.away, nearest.at};
    }
    /// Its lines and texts, and the box around them.
    Hit to_table(const Entity& entity, const tess::Nearest& drawn) const {
        const bool inside = table::cell_at(*entity.table(), q_.at).has_value();
        const auto area = tess::area_of(entity, styles_);
        if (inside && !(area && area->width >= narrow_)) return {0, q_.at};
        if (drawn.away <= reach_) return {drawn.away, drawn.at};
        return inside ? Hit{on_area_, q_.at, true} : Hit();
    }

    /// Only what is near enough has to be exact.
    tess::Nearest nearest_of(const Entity& entity) const {
        const auto on = [&](const PathSeg& segment) -> tess::Nearest {
            const P foot = segment.at(path::nearest_param({&segment, 1}, q_.at));
            return {distance(q_.at, foot), foot};
        };
        if (const Circle* circle = entity.as<Circle>())
            return on(PathSeg::around(circle->c, circle->r, 0, 2 * pi));
        if (const Arc* arc = entity.as<Arc>())
            return on(PathSeg::around(arc->c, arc->r, arc->a1, sweep_between(arc->a1, arc->a2)));
        const Pline* pline = entity.props.present() ? nullptr : entity.as<Pline>();
        if (!pline) return tess::nearest_to(entity, styles_, q_.at, tolerance_);
        tess::Nearest nearest;
        for_each_segment_near(*pline, q_.at, reach_, [&](const PathSeg& segment, std::size_t) {
            const tess::Nearest here = on(segment);
            if (here.away < nearest.away) nearest = here;
        });
        return nearest;
    }

    /// What runs along the edge of an area can be seen there.
    bool hides(const Cover& cover, P place) const {
        const double beside = q_.space.view.pixels(1.5);
        const P ways[] = {{0, 0}, {beside, 0}, {0, beside}, {-beside, 0}, {0, -beside}};
        return std::ranges::all_of(ways, [&](P way) {
            return tess::nearest_to(cover.object, styles_, place + way, tolerance_).away == 0;
        });
    }

    const Question& q_;
    double reach_;
    double on_area_ = q_.space.view.pixels(on_area);
    /// Such areas are as thin as lines: a wall seen from afar must not lose to its neighbours.
    double narrow_ = q_.space.view.pixels(2 * aperture);
    double tolerance_ = shown_tolerance(q_.space.view);
    const StyleContext& styles_ = q_.space.scene.styles(q_.space.doc);
    std::int32_t order_ = 0;  // of the object that is looked at
    std::vector<Found> found_;
    std::vector<Cover> covers_;  // that hold the pointer
};

/// All objects within the aperture that are accepted. In a crowd that no eye can tell
/// apart, those that are closest.
template <class Accept>
std::vector<Found> look_around(const Question& q, const Accept& accept) {
    constexpr std::size_t most_objects = 1500;  // with every move of the pointer
    std::vector<Found> crowd;
    const auto is_no_area = [&](const Found& found) {
        return found.away < q.space.view.pixels(on_area);
    };
    for (double share = 1; share > 1e-3; share /= 4) {
        Neighbourhood here(q, share);
        std::size_t room = most_objects;
        const auto visit = [&](EntityIndex index) {
            if (accept(*q.space.doc.entity(index)) && here.add(index)) --room;
            return room > 0;
        };
        q.space.scene.query_visible(q.space.doc, q.filter, here.box(), visit, Sought::Outlines);
        std::vector<Found> found = here.take();
        if (crowd.empty() || std::ranges::any_of(found, is_no_area)) crowd = std::move(found);
        if (room > 0) break;
    }
    return crowd;
}

/// The nearest object; among equals the one on top. Where objects lie on each other,
/// rounding must not decide.
std::optional<EntityIndex> meant(const Question& q, std::span<const Found> found) {
    if (found.empty()) return {};
    const double nearest = std::ranges::min(found, {}, &Found::away).away;
    const auto height = [&](EntityIndex index) {
        return std::pair(q.space.doc.entity(index)->dorder, index);
    };
    const auto uppermost = [&](const auto& counts) {
        const Found* best = nullptr;
        for (const Found& one : found) {
            if (one.away - nearest >= q.space.view.pixels(0.2) || !counts(one)) continue;
            if (!best || height(best->index) < height(one.index)) best = &one;
        }
        return best;
    };
    const Found* best = uppermost([](const Found&) { return true; });
    if (!best->frame) return best->index;
    // What fills a cell of a table may lie behind its lines, and is seen all the same.
    const BBox table = q.space.scene.bounds(best->index);
    const Found* filling = uppermost([&](const Found& one) {
        return !one.frame && table.contains(q.space.scene.bounds(one.index));
    });
    return filling ? filling->index : best->index;
}

}  // namespace

std::optional<EntityIndex> nearest(const Question& q) {
    if (!q.rules.empty()) {
        const auto is_asked_for = [&](const Entity& entity) {
            return is_of_kind(q.space.doc, entity, q.rules);
        };
        std::vector<Found> found = look_around(q, [&](const Entity& entity) {
            return entity.as<Wipeout>() || entity.as<Insert>() || is_asked_for(entity);
        });
        std::erase_if(found, [&](const Found& one) {
            return one.wiped || !is_asked_for(*q.space.doc.entity(one.index));
        });
        if (const auto index = meant(q, found)) return index;
    }
    return meant(q, look_around(q, [](const Entity&) { return true; }));
}

std::vector<EntityIndex> all_at(const Question& q) {
    std::vector<Found> found = look_around(q, [](const Entity&) { return true; });
    std::ranges::stable_sort(found, {}, &Found::away);
    std::vector<EntityIndex> indices(found.size());
    std::ranges::transform(found, indices.begin(), &Found::index);
    if (const auto first = nearest(q)) {
        const auto place = std::ranges::find(indices, *first);
        if (place != indices.end()) std::rotate(indices.begin(), place, place + 1);
    }
    return indices;
}

std::vector<EntityIndex> in_window(const Space& space, KindFilter filter, const BBox& window,
                                   Window kind) {
    std::vector<EntityIndex> taken, at_edge;
    space.scene.query_visible(space.doc, filter, window, [&](EntityIndex index) {
        const bool endless = space.scene.construction_lines().contains(index);
        if (!endless && window.contains(space.scene.bounds(index))) {
            taken.push_back(index);
        } else if (!endless || kind == Window::Crossing) {
            at_edge.push_back(index);
        }
        return true;
    });
    // Only objects at the edge of the window need a closer look.
    const StyleContext& styles = space.scene.styles(space.doc);
    const double tolerance = shown_tolerance(space.view);
    const auto is_taken = [&](EntityIndex index) {
        const Entity& entity = *space.doc.entity(index);
        BlockContents contents;
        if (kind == Window::Crossing && !blocks::is_locked_plan(space.doc, index))
            return contents.shows_in(styles, entity, window, tolerance);
        return contents.lies_in(styles, entity, space.scene.bounds(index), window, tolerance);
    };
    std::vector<std::uint8_t> takes(at_edge.size());
    tasks::for_each_index(
        at_edge.size(), [&](std::size_t i) { takes[i] = is_taken(at_edge[i]); }, 256);
    for (std::size_t i = 0; i < at_edge.size(); ++i) {
        if (takes[i]) taken.push_back(at_edge[i]);
    }
    std::ranges::sort(taken);
    return taken;
}

}  // namespace quv::picking
