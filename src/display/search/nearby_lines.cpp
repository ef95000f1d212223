/*
 * Supplies the lines of a drawing around a clicked point, square by square, as Lines asks for
 * them. The constructor fixes the box to search and finds which wipeouts cover the point;
 * follow_curves_within sets how finely curves are followed, and fill then collects lines through
 * add, which keeps each outline for later squares. Patches, extents_ and outlines are relative to
 * the point, while the scene and the blocks are asked in the drawing's coordinates, so boxes are
 * moved by point_ on the way.
 */
#include "display/search/nearby_lines.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <tuple>

#include "display/tess/block_table.h"
#include "display/tess/curves.h"
#include "model/geometry/clip.h"
#include "model/geometry/geom.h"
#include "model/geometry/inverse.h"
#include "model/geometry/spatial_order.h"

namespace quv::hatch {
namespace {

BBox moved(const BBox& box, P by) { return {box.min + by, box.max + by}; }

}  // namespace

NearbyLines::NearbyLines(const SearchContext& context, P point)
    : context_(context),
      styles_(context.scene.styles(context.document)),
      point_(point),
      extents_(context.scene.extents()) {
    extents_.add(point);
    // Coordinates near the point become small, which keeps them precise: for a point at x =
    // 1,000,000, a range from 999,990 to 1,000,020 becomes -10 to 20.
    extents_ = moved(extents_, P{} - point);
    // Construction lines may cross each other far away from all other objects. So if there are any,
    // `extents_`, the box in which lines are searched, has to be much larger.
    if (!context.scene.construction_lines().empty())
        extents_ =
            extents_.grown(std::max({extents_.width(), extents_.height(), 1e7 * context.pixel}));
    extents_ = extents_.grown(context.pixel);  // a margin for rounding errors
    // Leaves out lines so far away that their coordinates would be too imprecise.
    extents_ = extents_.common(BBox{{}, {}}.grown(1e10 * context.pixel));
    find_wipeouts();
}

void NearbyLines::find_wipeouts() {
    const BBox there{point_, point_};
    context_.scene.query_visible(context_.document, {}, there, [&](EntityIndex index) {
        const Entity& entity = *context_.document.entity(index);
        const auto is_clear = [&](const Entity& object, const Affine& placement,
                                  const StyleContext&) {
            return !is_wipeout_over(object, placement, point_);
        };
        // A visit cut short by is_clear counts as a find, so a wipeout inside a block marks the
        // whole reference, not the block's own object.
        const bool has_wipeout =
            is_wipeout_over(entity, {}, point_) ||
            !context_.blocks.visit_in_rect(styles_, entity, there, Sought::Boxes, is_clear);
        if (!has_wipeout) return true;
        wipeouts_.insert(index);
        if (!is_hidden(index)) wipeout_ = index;
        return true;
    });
}

void NearbyLines::follow_curves_within(double tolerance, const BBox& region) {
    tolerance_ = tolerance;
    region_ = region;
    // The stored outlines were made with the former tolerance and region, so they can't serve any
    // more.
    outlines_.clear();
}

bool NearbyLines::fill(Patch& patch, std::size_t most) {
    patch.lines.clear();
    const auto look_at = [&](EntityIndex index) {
        const Entity* entity = context_.document.entity(index);
        if (!entity || is_hidden(index) || !tess::may_bound(entity->kind()) ||
            !context_.document.is_visible(*entity))
            return true;
        if (entity->as<Insert>())
            return add_shown_by(*entity, wipeouts_.contains(index), patch, most);
        return add(*entity, {}, patch, most);
    };
    bool fits = true;
    context_.scene.query(
        moved(patch.box, point_), [&](EntityIndex index) { return fits = look_at(index); },
        Sought::Outlines);
    // False when there were too many lines or the time ran out; Lines::move then tries a smaller
    // square or gives up.
    return fits;
}

bool NearbyLines::add_shown_by(const Entity& reference, bool has_wipeout, Patch& patch,
                               std::size_t most) {
    const tess::BlockFacts* block = tess::shown_block(reference, styles_);
    if (!block || !tess::shows_anything(*reference.as<Insert>(), styles_, 0)) return true;
    // If drawing a block takes no longer than drawing this number of lines, its lines are stored
    // all together, like those of a single object.
    constexpr double small = 100;
    if (!has_wipeout && !reference.as<Insert>()->arr && block->weight <= small)
        return add(reference, {}, patch, most);
    const std::size_t first = patch.lines.size();
    const auto take = [&](const Entity& entity, const Affine& placement, const StyleContext&) {
        // A wipeout over the clicked point hides all objects that come before it in the same block.
        // So the lines of these objects are removed.
        if (is_wipeout_over(entity, placement, point_)) patch.lines.resize(first);
        if (entity.as<Insert>() || !tess::may_bound(entity.kind())) return true;
        // Lines may still be removed by a later wipeout, so the limit can't apply until the visit
        // is over; it is checked at the end.
        return add(entity, placement, patch, has_wipeout ? ~std::size_t{0} : most);
    };
    // The largest number of objects to visit. It is greater than `most`, the limit for their lines,
    // because most objects add no lines.
    const std::size_t most_objects = 10 * most;
    return context_.blocks.visit_all_in_rect(styles_, reference, moved(patch.box, point_),
                                             has_wipeout ? Sought::Boxes : Sought::Outlines, take,
                                             most_objects) &&
           patch.lines.size() <= most;
}

std::size_t NearbyLines::Hash::operator()(const Shown& shown) const {
    std::uint64_t hash = std::bit_cast<std::uintptr_t>(shown.entity);
    const Affine& at = shown.placement;
    for (const double part : {at.m00, at.m01, at.m10, at.m11, at.tx, at.ty}) {
        // Adding 0.0 turns -0.0 into 0.0: the two are equal but differ in their bits, and equal
        // keys must have equal hashes.
        hash = (hash ^ std::bit_cast<std::uint64_t>(part + 0.0)) * 0x9E3779B97F4A7C15u;
        hash ^= hash >> 32;
    }
    return hash;
}

bool NearbyLines::add(const Entity& entity, const Affine& placement, Patch& patch,
                      std::size_t most) {
    // An outline of 40 lines without runs costs 90 + 1000 + 25 * 40 + 40 = 2130 at first, and only
    // 90 + 40 = 130 in later squares.
    constexpr std::size_t each_time = 90;
    spend(each_time);
    const Shown shown{&entity, placement};
    auto known = outlines_.find(shown);
    if (known == outlines_.end()) {
        known = outlines_.emplace(shown, outline_of(shown)).first;
        constexpr std::size_t each_object = 1000, each_line = 25;
        spend(each_object + each_line * known->second.lines.size());
    }
    const Outline& outline = known->second;
    const auto add_lines = [&](std::size_t first, std::size_t end) {
        constexpr std::size_t each_line = 1;
        spend(each_line * (end - first));
        for (std::size_t i = first; i < end; ++i) {
            const Segment& line = outline.lines[i];
            if (geom::segment_hits_box(line.a, line.b, patch.box)) patch.lines.push_back(line);
        }
    };
    if (outline.runs.size() == 0) add_lines(0, outline.lines.size());
    // Only runs whose boxes meet the square are gone through, and the query ends once there are
    // more lines than allowed. The last run may be shorter than the others.
    outline.runs.query(patch.box, [&](std::uint32_t i) {
        add_lines(i * run, std::min((i + 1) * run, outline.lines.size()));
        return patch.lines.size() <= most;
    });
    return patch.lines.size() <= most && !exhausted();
}

NearbyLines::Outline NearbyLines::outline_of(const Shown& shown) const {
    const Affine& at = shown.placement;
    // A placement that enlarges by 10 enlarges errors too, so a tolerance of 0.5 has to become
    // 0.05 in the object's own coordinates. The axis that is stretched more decides.
    const double scale = std::max(length(at.turn({1, 0})), length(at.turn({0, 1})));
    Outline outline;
    const auto add_line = [&](P a, P b) {
        if (!extents_.contains(a) || !extents_.contains(b)) {
            const auto part = geom::clip_line(a, b, extents_);
            if (!part || !finite(part->first) || !finite(part->second)) return;
            std::tie(a, b) = *part;
        }
        if (a != b) outline.lines.push_back({a, b});
    };
    if (shown.entity->is_construction_line() && at == Affine()) {
        const auto part = geom::clip_construction_line(*shown.entity, moved(extents_, point_));
        if (part) add_line(part->first - point_, part->second - point_);
        return outline;
    }
    const auto back = geom::inverse(at);
    // A placement that flattens everything has no way back, so the region can't be expressed in
    // the object's own coordinates, and there are no lines.
    if (!back) return outline;
    const BBox region = back->box_of(moved(region_, point_));
    for (const tess::Chords& chords : tess::sparse_outlines(
             *shown.entity, styles_, tolerance_ / std::max(scale, 1e-12), region)) {
        const std::vector<P>& points = chords.points;
        // Starting at 0 adds the line from the last point to the first: four points give four
        // lines when closed, three when open.
        for (std::size_t i = chords.closed ? 0 : 1; i < points.size(); ++i) {
            add_line(at(points[i == 0 ? points.size() - 1 : i - 1]) - point_,
                     at(points[i]) - point_);
        }
    }
    // Up to two runs get no index; add then tests the lines one by one.
    if (outline.lines.size() <= 2 * run) return outline;
    std::vector<BBox> runs((outline.lines.size() + run - 1) / run);
    for (std::size_t i = 0; i < outline.lines.size(); ++i)
        runs[i / run].add(BBox::around(outline.lines[i].a, outline.lines[i].b));
    outline.runs = index_over(runs);
    return outline;
}

}  // namespace quv::hatch
