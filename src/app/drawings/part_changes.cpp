/*
 * Follows a drawing entity down through the block references it contains, treating each nested
 * entity as a part with its accumulated placement and an id. One walk, any_near, looks for a part
 * near a place and stops at the first that the caller's test accepts; the other, compare, pairs
 * the state before an edit with the state after and hands differing parts to a visitor. Both skip
 * what is_measured rejects and count nested parts in the shared looked_at_ against one limit. The
 * geometric helpers on parts answer where their grips, corners and edges lie after placement.
 */
#include "app/drawings/part_changes.h"

#include <algorithm>
#include <cmath>

#include "base/tasks.h"
#include "display/scene/sought.h"
#include "display/tess/block.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"
#include "model/geometry/inverse.h"
#include "model/geometry/spatial_order.h"

namespace quv {
namespace {

std::size_t id_of(const Entity* entity, std::size_t around = 0, std::size_t item = 0) {
    // The id mixes in the enclosing id and the item number, so one block entity seen through items
    // 0 and 1 of an array gets two ids.
    return std::hash<const void*>()(entity) + 0x9E3779B97F4A7C15u * (around + item + 1);
}

Part part_in(const Part& reference, const Affine& placement, std::size_t item,
             const Entity* entity) {
    // The inner placement is applied first, then that of the enclosing reference; swapping the
    // factors would misplace parts in rotated or scaled references.
    return {entity, reference.placed * placement, id_of(entity, reference.id, item)};
}

}  // namespace

bool is_measured(const Entity& entity) {
    const GeomKind kind = entity.kind();
    return !tess::carries_text(kind) && kind != GeomKind::Hatch && kind != GeomKind::Wipeout;
}

BlockSet names_of(const ChangedBlocks& blocks) {
    BlockSet names;
    for (const auto& [name, block] : blocks) names.emplace(name);
    return names;
}

// --- parts -----------------------------------------------------------------------

std::vector<P> Part::grips() const {
    std::vector<P> points = geom::entity_key_points(entity->geom);
    for (P& point : points) point = placed(point);
    return points;
}

// Relies on the order of geom::entity_key_points: a line loses its second point, and an arc keeps
// its second and third. Circles and ellipses have no corners.
std::vector<P> Part::corners() const {
    std::vector<P> points = grips();
    if (entity->as<Line>()) points.erase(points.begin() + 1);
    if (entity->as<Arc>()) points = {points[1], points[2]};
    if (entity->as<Circle>() || entity->as<Ellipse>()) points.clear();
    return points;
}

std::vector<PathSeg> Part::segments() const {
    auto path = path::from_geom(entity->geom);
    if (!path) return {};
    const bool stays_round = geom::is_similarity(placed);
    for (PathSeg& segment : path->segs) {
        for (P* p : {&segment.a, &segment.b, &segment.c}) *p = placed(*p);
        // Uneven scaling leaves no single radius. NAN compares unequal to everything, so such an
        // arc can't match another by radius.
        segment.r = stays_round ? segment.r * geom::length_factor(placed) : NAN;
    }
    return std::move(path->segs);
}

// Gives the end of a straight edge nearer to the place, if the edge is parallel to the unit vector
// direction and its line passes within near. The place may overshoot an end by a quarter of the
// length: on an edge of 100, a place at 120 gives the second end at distance 20, while one at 130
// gives nothing.
std::optional<EdgeEnd> nearer_end(const PathSeg& edge, P place, double near, P direction) {
    const double length = edge.length();
    if (edge.arc || length <= near) return {};
    const P along = unit_towards(edge.a, edge.b), way = place - edge.a;
    if (std::abs(cross(along, direction)) > 1e-6 || std::abs(cross(along, way)) > near) return {};
    const double at = dot(along, way), beyond = std::max(-at, at - length);
    if (beyond > length / 4) return {};
    const bool second = at > length / 2;
    return EdgeEnd{second, std::abs(second ? length - at : at)};
}

bool Part::is_at(P place, double near, const StyleContext& styles, std::optional<P> along) const {
    if (entity->as<Insert>()) return false;
    const auto back = geom::inverse(placed);
    if (!back) return false;
    const P here = (*back)(place);
    // The tolerance is converted to the entity's own coordinates. Under a placement that doubles
    // sizes, a near of 1 becomes 0.5; with uneven scaling the larger factor counts.
    const double close = near * std::max(length(back->turn({1, 0})), length(back->turn({0, 1})));
    const bool has_outline =
        !entity->as<Point>() && runs_through(*entity, BBox::around(here, here).grown(close));
    if (!has_outline && !has_center(*entity) && !entity->as<Point>()) return false;
    const auto is_here = [&](P p) { return distance(p, here) <= close; };
    // Key points count even if the outline runs parallel to along; that direction only rules out
    // hits on the outline further down.
    if (std::ranges::any_of(geom::entity_key_points(entity->geom), is_here)) return true;
    if (!has_outline) return false;
    const auto runs_along = [&](P way) {
        const P course = unit_towards({}, placed.turn(way));
        return along && std::abs(cross(course, *along)) < 1e-6;
    };
    const auto endless = geom::construction_line(*entity);
    const auto path = endless ? std::nullopt : path::from_entity(*entity);
    if (!path) {
        return tess::nearest_to(*entity, styles, here, close).away <= close &&
               !(endless && runs_along(endless->direction));
    }
    const double at = path::nearest_param(path->segs, here);
    // The parameter is a segment index plus a fraction. At the very end of a four-segment path it
    // is 4, so the index is capped at 3 and the fraction becomes 1.
    const double segment = std::min(std::floor(at), path->end() - 1);
    return is_here(path->at(at)) &&
           !runs_along(path::heading(path->segs[static_cast<std::size_t>(segment)], at - segment));
}

bool PartChange::keeps_corners() const {
    if (!now.entity || now.entity->kind() != before.entity->kind()) return false;
    const Pline *was = before.entity->as<Pline>(), *is = now.entity->as<Pline>();
    // A polyline may become closed and still keep its corners, but opening a closed one or
    // changing its number of points does not.
    return !was || (was->pts.size() == is->pts.size() && was->closed <= is->closed);
}

// --- through references ------------------------------------------------------------

Parts::Parts(const StyleContext& styles, const ChangedBlocks& changed)
    : styles_(styles),
      changed_(changed),
      showing_changed_(changed.empty() ? BlockSet()
                                       : blocks_showing(*styles.blocks, names_of(changed))),
      look_into_attached_(std::ranges::any_of(changed, [](const auto& entry) {
          return blocks::is_of_attached(*entry.second.before);
      })) {}

bool Parts::shows_changed(const Entity& entity) const {
    const Insert* insert = entity.as<Insert>();
    return insert && showing_changed_.contains(insert->name.view());
}

bool Parts::may_reach(const Insert& insert, const Affine& placed, const BBox& there) const {
    const tess::BlockFacts* facts = tess::block_table(styles_).find(insert.name.view());
    if (!facts) return false;
    const BBox box = placed.box_of(facts->box);
    // The margin is a quarter of the longer side, the same share that nearer_end allows beyond an
    // end.
    return box.grown(std::max(box.width(), box.height()) / 4).meets(there);
}

bool Parts::any_near(const Entity& entity, P place, double near, const Test& test) const {
    return any_near({&entity, {}, id_of(&entity)}, place, near, test, 0);
}

// False can also mean that the limit on parts or depth was reached. The entity passed in by the
// caller is at depth 0 and isn't counted.
bool Parts::any_near(const Part& part, P place, double near, const Test& test, int depth) const {
    if (!is_measured(*part.entity) || (depth > 0 && ++looked_at_ > most)) return false;
    const Insert* insert = part.entity->as<Insert>();
    const Block* block = insert ? styles_.blocks->find(insert->name) : nullptr;
    if (test(part)) return true;
    if (!block || depth > tess::deepest_reference) return false;
    const bool is_attached = blocks::is_of_attached(*block);
    if (is_attached && !look_into_attached_) return false;
    const BBox there = BBox::around(place, place).grown(near);
    const std::vector<Affine> placements = geom::instance_transforms(*insert, block->base);
    for (std::size_t i = 0; i < placements.size(); ++i) {
        const auto back = geom::inverse(part.placed * placements[i]);
        if (!back || !may_reach(*insert, part.placed * placements[i], there)) continue;
        // Returning true keeps the query going, so a hidden entity is passed over and a hit ends
        // the search.
        const auto goes_on = [&](std::uint32_t inner) {
            const Entity& entity = block->entities[inner];
            if (is_attached && !styles_.shows_in_block(entity)) return true;
            const Part next = part_in(part, placements[i], i, &entity);
            return !any_near(next, place, near, test, depth + 1);
        };
        if (!boxes_of(*block).query(back->box_of(there), goes_on)) return true;
    }
    return false;
}

// Boxes are measured once per block and kept by its address, so the block must stay in place and
// unchanged while they are in use.
const BoxIndex& Parts::boxes_of(const Block& block) const {
    const auto [known, is_new] = boxes_.try_emplace(&block);
    if (!is_new) return known->second;
    std::vector<BBox> boxes(block.entities.size());
    const auto measure = [&](std::size_t i) {
        const Entity& entity = block.entities[i];
        if (!is_measured(entity)) return;
        boxes[i] = tess::bounds(entity, styles_);
        // Key points can lie off the outline, as an arc's center does, and is_at accepts them, so
        // the box must cover them too.
        for (const P grip : geom::entity_key_points(entity.geom)) boxes[i].add(grip);
    };
    tasks::for_each_index(boxes.size(), measure, 256);
    return known->second = index_over(boxes);
}

void Parts::compare(const Entity& before, const Entity* now, const BBox& there,
                    const Visit& visit) const {
    compare({{&before}, {now, {}, id_of(now)}}, there, visit, 0);
}

void Parts::compare(const PartChange& change, const BBox& there, const Visit& visit,
                    int depth) const {
    const auto& [before, now] = change;
    if (!is_measured(*before.entity) || (depth > 0 && ++looked_at_ > most)) return;
    // Equal geometry under an equal placement counts as unchanged, even if the entity object was
    // replaced.
    const bool stays = now.entity && before.placed == now.placed &&
                       (before.entity == now.entity || before.entity->geom == now.entity->geom);
    const Insert* insert = before.entity->as<Insert>();
    if (!stays) visit(change);
    // An unchanged reference is still entered if its block shows a changed one, since its contents
    // may differ.
    if (!insert || (stays && !shows_changed(*before.entity))) return;

    const auto changed = changed_.find(insert->name.view());
    const bool is_changed = changed != changed_.end();
    // The block table can't vouch for the earlier extent of a block whose contents changed, so
    // may_reach is used only for the others.
    const bool had_this_box = !shows_changed(*before.entity);
    const Block* block = is_changed ? changed->second.before : styles_.blocks->find(insert->name);
    if (!block || depth > tess::deepest_reference) return;
    const bool is_attached = blocks::is_of_attached(*block);
    const Insert* moved = now.entity ? now.entity->as<Insert>() : nullptr;
    const auto from = geom::instance_transforms(*insert, block->base);
    const auto to = moved ? geom::instance_transforms(*moved, block->base) : std::vector<Affine>();
    for (std::size_t i = 0; i < from.size(); ++i) {
        // Items pair up by index. If an array shrinks from 4 items to 3, the parts of the fourth
        // are reported as gone, as are all parts if the reference now names another block.
        const bool goes_on = moved && moved->name == insert->name && i < to.size();
        if (had_this_box && !may_reach(*insert, before.placed * from[i], there)) continue;
        for (std::size_t k = 0; k < block->entities.size(); ++k) {
            const Entity* inner = &block->entities[k];
            if (is_attached && !styles_.shows_in_block(*inner)) continue;
            // For a changed block, now must run parallel to the entities of before; a null entry
            // marks an entity that is gone.
            const Entity* left = !goes_on ? nullptr : is_changed ? changed->second.now[k] : inner;
            const Affine& placement = goes_on ? to[i] : from[i];
            compare({part_in(before, from[i], i, inner), part_in(now, placement, i, left)}, there,
                    visit, depth + 1);
        }
    }
}

}  // namespace quv
