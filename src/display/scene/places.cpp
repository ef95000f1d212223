#include <algorithm>

#include "base/numbers.h"
#include "base/tasks.h"
#include "display/scene/state.h"
#include "display/tess/block.h"
#include "display/tess/block_parts.h"
#include "model/geometry/geom.h"
#include "model/geometry/spatial_order.h"

// Measures the entities of a scene, and keeps the indices with which queries find them by place.
namespace quv {
namespace {

std::uint16_t power_of(double weight) {
    return saturate<std::uint16_t>(std::clamp(std::round(std::log2(weight)), 0.0, 31.0));
}

/// A depth says how early an object of a block is painted: the greatest depth comes first
/// (tess/depths.h). A block can have any number of depths, but a scene paints only the depths 0 to
/// 99 separately. It paints all objects at greater depths together, since the order of a block's
/// lowest objects is hardly visible.
constexpr std::uint32_t max_painted_depth = 100;

bool serves_every_zoom(const Entity& entity, double weight) {
    constexpr double large = 256;
    const Hatch* hatch = entity.hatch();
    return hatch && hatch->htype == HatchType::Solid && weight >= large;
}

}  // namespace

Scene::State::Measured Scene::State::measure(const Document& document, const StyleContext& styles,
                                             EntityIndex slot) const {
    const Entity* entity = document.entity(slot);
    if (!entity) return {};
    std::uint16_t marks = Live;
    const BBox box = tess::bounds(*entity, styles);
    PaintOrder::Object painted{.reach = box, .order = entity->dorder};
    // Most entities are lines without special properties. They need none of the measurements below.
    if (entity->kind() == GeomKind::Line && !entity->props.present()) {
        const Line& line = *entity->as<Line>();
        if (line.a.x != line.b.x && line.a.y != line.b.y) marks |= Slanting;
        return {box, marks, painted};
    }
    const tess::BlockFacts* block = tess::shown_block(*entity, styles);
    const bool in_parts = tess::drawn_in_parts(*entity, styles);
    const double weight = in_parts ? 1 : tess::weight_of(*entity, block, styles);
    marks |= power_of(weight) << WeightShift;
    if (in_parts) marks |= InParts;
    if (serves_every_zoom(*entity, weight)) marks |= ServesEveryZoom;
    if (entity->props.present() && entity->is_construction_line()) marks |= Construction;
    if (tess::is_or_has_wipeout(*entity, block)) marks |= HasWipeout;
    if (tess::follows_annotation_scale(*entity, block)) marks |= Annotative;
    if (LongOutlines::is_long(*entity)) marks |= Long;
    if (has_center(*entity)) marks |= Center;
    painted.fills = tess::fills_area(*entity, block)   ? PaintOrder::Fills::Areas
                    : tess::has_arrows(*entity, block) ? PaintOrder::Fills::Arrows
                                                       : PaintOrder::Fills::Nothing;
    painted.has_parts = in_parts;
    painted.max_inner_depth =
        in_parts || !block ? 0 : std::min(block->max_depth, max_painted_depth);
    if (marks & Construction) {
        const auto line = geom::construction_line(*entity);
        painted.reach = BBox::around(line->far_start(), line->far_end());
    } else if (marks & Annotative) {
        painted.reach = tess::reach(*entity, block, styles, box);
    }
    return {box, marks, painted};
}

void Scene::State::note_marks(EntityIndex slot, std::uint16_t marks_now) {
    const auto note = [&](Mark mark, std::set<EntityIndex>& marked) {
        if (!((marks[slot] ^ marks_now) & mark)) return;
        if (marks_now & mark) {
            marked.insert(slot);
        } else {
            marked.erase(slot);
        }
    };
    note(Construction, construction_lines);
    note(HasWipeout, wipeouts);
}

void Scene::State::find_order_above_wipeouts(const Document& document) {
    std::int64_t order = 0;
    for (const EntityIndex slot : wipeouts) {
        // `wipeouts` may still contain an entity that has just been deleted.
        const Entity* wipeout = document.entity(slot);
        if (wipeout) order = std::max<std::int64_t>(order, std::int64_t{wipeout->dorder} + 1);
    }
    order_above_wipeouts = saturate<std::int32_t>(static_cast<double>(order));
}

std::vector<EntityIndex> Scene::State::load_indices(const Document& document, bool long_ones) {
    std::vector<EntityIndex> order;
    order.reserve(bounds.size());
    for (std::size_t slot = 0; slot < marks.size(); ++slot) {
        if (marks[slot] & Live) order.push_back(static_cast<EntityIndex>(slot));
    }
    const std::size_t placed = order_by_place(order, bounds);
    index.load(bounds, {order.data(), placed});
    const auto marked = [&](Mark mark) {
        std::vector<EntityIndex> some;
        std::copy_if(order.begin(), order.begin() + placed, std::back_inserter(some),
                     [&](EntityIndex slot) { return marks[slot] & mark; });
        return some;
    };
    centers.load(bounds, marked(Center));
    const auto entity = [&](EntityIndex slot) -> const Entity& { return *document.entity(slot); };
    if (long_ones) long_outlines.load(marked(Long), entity);
    return order;
}

std::vector<EntityIndex> Scene::State::place_all(const Document& document,
                                                 const StyleContext& styles) {
    const std::size_t count = document.entities.size();
    bounds.clear();
    marks.clear();
    chunk_of.clear();
    // Reserves memory for new entities. Otherwise, the first edit would have to copy these large
    // lists. The reserve costs nothing, because the system provides memory only when it is written.
    const std::size_t room = count + count / 2 + 4096;
    bounds.reserve(room);
    marks.reserve(room);
    chunk_of.reserve(room);
    bounds.resize(count);
    marks.resize(count);
    paint_order.resize(count);
    tasks::for_each_index(
        count,
        [&](std::size_t i) {
            const Measured now = measure(document, styles, static_cast<EntityIndex>(i));
            bounds[i] = now.box;
            marks[i] = now.marks;
            paint_order.put(static_cast<EntityIndex>(i), now.painted);
        },
        1024);
    paint_order.calculate_all();
    construction_lines.clear();
    wipeouts.clear();
    for (std::size_t i = 0; i < count; ++i) {
        if (marks[i] & Construction) construction_lines.insert(static_cast<EntityIndex>(i));
        if (marks[i] & HasWipeout) wipeouts.insert(static_cast<EntityIndex>(i));
    }
    find_order_above_wipeouts(document);
    return load_indices(document, true);
}

BBox Scene::State::drawing_extents() const {
    BBox all;
    if (!construction_lines.empty()) {
        for (std::size_t i = 0; i < bounds.size(); ++i) {
            if (!(marks[i] & Construction)) all.add(bounds[i]);
        }
    }
    return all.valid() ? all : index.extents();
}

void Scene::State::put(const Document& document, EntityIndex slot, const Measured& now) {
    const BBox before = bounds[slot];
    if (before.valid()) {
        index.remove(before, slot);
        if (marks[slot] & Center) centers.remove(before, slot);
    }
    if ((marks[slot] | now.marks) & Long) long_outlines.put(slot, document.entity(slot));
    note_marks(slot, now.marks);
    bounds[slot] = now.box;
    marks[slot] = now.marks;
    if (!now.box.valid()) return;
    index.insert(now.box, slot);
    if (now.marks & Center) centers.insert(now.box, slot);
}

std::vector<EntityIndex> Scene::State::place(const Document& document, const StyleContext& styles,
                                             const std::vector<EntityIndex>& slots) {
    if (const std::size_t count = document.entities.size(); bounds.size() < count) {
        bounds.resize(count, BBox{});
        marks.resize(count, 0);
    }
    RawVector<Measured> measured(slots.size());
    tasks::for_each_index(
        slots.size(), [&](std::size_t i) { measured[i] = measure(document, styles, slots[i]); },
        256);

    const std::size_t wipeouts_before = wipeouts.size();
    std::vector<std::size_t> changed;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        // A long polyline or spline may have changed although its bounding box is still the same.
        // So it always counts as changed.
        if (measured[i].box != bounds[slots[i]] || measured[i].marks != marks[slots[i]] ||
            measured[i].marks & Long) {
            changed.push_back(i);
        }
    }
    // Updating a single entry of an index takes as long as loading dozens of entries together. So
    // after a large edit, the indices are loaded anew.
    if (changed.size() > 256 && changed.size() > bounds.size() / 64) {
        bool long_ones = false;
        for (const std::size_t i : changed) {
            long_ones |= ((marks[slots[i]] | measured[i].marks) & Long) != 0;
            note_marks(slots[i], measured[i].marks);
            bounds[slots[i]] = measured[i].box;
            marks[slots[i]] = measured[i].marks;
        }
        load_indices(document, long_ones);
    } else {
        for (const std::size_t i : changed) put(document, slots[i], measured[i]);
    }
    const auto has_wipeout = [&](EntityIndex slot) { return marks[slot] & HasWipeout; };
    if (wipeouts.size() != wipeouts_before || std::ranges::any_of(slots, has_wipeout)) {
        find_order_above_wipeouts(document);
    }

    std::vector<EntityIndex> painted;
    std::vector<PaintOrder::Object> objects;
    for (std::size_t i = 0; i < slots.size(); ++i) {
        if (!paint_order.differs(slots[i], measured[i].painted)) continue;
        painted.push_back(slots[i]);
        objects.push_back(measured[i].painted);
    }
    return paint_order.follow(painted, objects);
}

}  // namespace quv
