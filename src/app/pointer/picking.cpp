#include "app/pointer/picking.h"

#include <algorithm>

#include "app/pointer/crowds.h"
#include "app/pointer/segments_near.h"
#include "base/tasks.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"

// A click picks the nearest object within 5 pixels of the pointer (the aperture). If a line and a
// hatch are both that near, the line must win, even if the pointer is inside the hatch. So when the
// distances are compared, hatches and wipeouts count as 10 pixels away.
//
// Example: a line runs over a hatch, 3 pixels from the pointer. The line counts as 3 pixels away,
// the hatch as 10, so the click picks the line. 6 pixels from the line, only the hatch is left. If
// two objects are equally near, the one on top is picked.
namespace quv::picking {
namespace {

/// The place of an object that is nearest to the pointer.
struct Hit {
    double distance = std::numeric_limits<double>::infinity();
    P at;  // place on the object
    /// Whether `at` is inside an empty cell of a table. The table is then only a frame around it,
    /// and objects behind the table are visible.
    bool frame = false;
};

/// An object near the pointer.
struct Found : Hit {
    EntityIndex index;
    bool wiped = false;  // whether a wipeout hides the object at `at`
};

/// An area that contains the pointer counts as this many pixels away. This is more than the
/// aperture, so a line on the area or along its edge is picked first.
constexpr double on_area = 2 * aperture;

double shown_tolerance(const View& view) { return view.pixels(pixel_share); }

/// Finds the objects in the searched area around the pointer. This area is the aperture, or a part
/// of it.
class Neighbourhood {
  public:
    /// `share` is the part of the aperture that is searched; 1 for all of it.
    Neighbourhood(const Question& question, double share)
        : q_(question), reach_(share * q_.space.view.pixels(aperture)) {}

    BBox box() const { return BBox::around(q_.at, q_.at).grown(reach_); }

    /// Adds an object if a visible part of the object lies in the searched area around the pointer.
    /// Returns whether the object was added.
    bool add(EntityIndex index) {
        const Entity& entity = *q_.space.doc.entity(index);
        order_ = entity.dorder;
        const Hit hit = entity.as<Insert>() ? to_reference(entity) : to_object(entity);
        if (!std::isfinite(hit.distance)) return false;
        found_.push_back({hit, index});
        return true;
    }

    /// Returns the objects that `add` has accepted. An object behind an opaque area, such as a
    /// wipeout or a solid hatch, gets at least the distance of the area. So a click picks the area.
    std::vector<Found> take() {
        for (Found& found : found_) {
            for (const OpaqueArea& area : opaque_areas_) {
                if (q_.space.doc.entity(found.index)->dorder >= area.order) continue;
                if (!hides(area, found.at)) continue;
                found.distance = std::max(found.distance, on_area_);
                found.wiped |= area.object.as<Wipeout>() != nullptr;
            }
        }
        return std::move(found_);
    }

  private:
    /// An opaque area that contains the pointer, and its draw order.
    struct OpaqueArea {
        Entity object;
        std::int32_t order;
    };

    Hit to_reference(const Entity& entity) {
        Hit nearest;
        for (const Entity& piece : crowds::pieces_of(entity, styles_, q_.blocks, q_.at, box(),
                                                     Sought::Outlines, tess::Annotations::Apart)) {
            const Hit hit = piece.as<Insert>() ? Hit() : to_object(piece);
            if (hit.distance < nearest.distance) nearest = hit;
        }
        return nearest;
    }

    Hit to_object(const Entity& entity) {
        const tess::Nearest nearest = nearest_of(entity);
        if (entity.table()) return to_table(entity, nearest);
        if (!(nearest.distance <= reach_)) return {};
        const auto area = tess::area_of(entity, styles_);
        if (!area || area->width < narrow_) return {nearest.distance, nearest.at};
        if (area->opaque && nearest.distance == 0) opaque_areas_.push_back({entity, order_});
        return {on_area_ + nearest.distance, nearest.at};
    }
    /// Returns the place of a table that is nearest to the pointer: on a line or text, or else in
    /// the cell under the pointer.
    Hit to_table(const Entity& entity, const tess::Nearest& drawn) const {
        const bool inside = table::cell_at(*entity.table(), q_.at).has_value();
        const auto area = tess::area_of(entity, styles_);
        if (inside && !(area && area->width >= narrow_)) return {0, q_.at};
        if (drawn.distance <= reach_) return {drawn.distance, drawn.at};
        return inside ? Hit{on_area_, q_.at, true} : Hit();
    }

    /// Returns the place of an object that is nearest to the pointer. If the object is farther away
    /// than `reach_`, the result may be inexact, but its distance is also larger than `reach_`.
    /// Callers ignore such results.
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
            if (here.distance < nearest.distance) nearest = here;
        });
        return nearest;
    }

    /// Whether an area hides a place. The area must also cover the surroundings up to 1.5 pixels,
    /// since lines along its edge are visible.
    bool hides(const OpaqueArea& area, P place) const {
        const double beside = q_.space.view.pixels(1.5);
        const P ways[] = {{0, 0}, {beside, 0}, {0, beside}, {-beside, 0}, {0, -beside}};
        return std::ranges::all_of(ways, [&](P way) {
            return tess::nearest_to(area.object, styles_, place + way, tolerance_).distance == 0;
        });
    }

    const Question& q_;
    double reach_;  // largest distance from the pointer at which objects are found
    double on_area_ = q_.space.view.pixels(on_area);
    /// Areas that are narrower than this count as lines. For example, a filled wall may be only a
    /// few pixels wide after the user has zoomed out. A click on the wall must then pick the wall,
    /// and not a line beside it. Wider areas that contain the pointer count as 10 pixels away, so
    /// that a click picks a line on the area.
    double narrow_ = q_.space.view.pixels(2 * aperture);
    double tolerance_ = shown_tolerance(q_.space.view);
    const StyleContext& styles_ = q_.space.scene.styles(q_.space.doc);
    std::int32_t order_ = 0;  // draw order of the object that is being added
    std::vector<Found> found_;
    std::vector<OpaqueArea> opaque_areas_;  // opaque areas that contain the pointer
};

/// Returns the accepted objects within the aperture, the area around the pointer in which a click
/// picks objects. If there are more than 1500 objects, searches an area of a quarter of this width,
/// and so on, until there are fewer.
template <class Accept>
std::vector<Found> look_around(const Question& q, const Accept& accept) {
    // The number is limited because the search runs again with every move of the pointer.
    constexpr std::size_t most_objects = 1500;
    std::vector<Found> crowd;
    const auto is_no_area = [&](const Found& found) {
        return found.distance < q.space.view.pixels(on_area);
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

/// Returns the object that a click means: the nearest one. If several objects are equally near, it
/// is the one on top. Distances that differ by less than 0.2 pixels count as equal, so that
/// rounding errors don't decide.
std::optional<EntityIndex> meant(const Question& q, std::span<const Found> found) {
    if (found.empty()) return {};
    const double nearest = std::ranges::min(found, {}, &Found::distance).distance;
    const auto height = [&](EntityIndex index) {
        return std::pair(q.space.doc.entity(index)->dorder, index);
    };
    const auto uppermost = [&](const auto& counts) {
        const Found* best = nullptr;
        for (const Found& one : found) {
            if (one.distance - nearest >= q.space.view.pixels(0.2) || !counts(one)) continue;
            if (!best || height(best->index) < height(one.index)) best = &one;
        }
        return best;
    };
    const Found* best = uppermost([](const Found&) { return true; });
    if (!best->frame) return best->index;
    // The pointer is in an empty cell of a table. A hatch behind the table may fill this cell, and
    // the user sees the hatch through the table. Then the click means the hatch.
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
    std::ranges::stable_sort(found, {}, &Found::distance);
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
    // Only objects at the edge of the selection window need a closer look. All objects in `taken`
    // lie completely inside it.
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
