/*
 * Raises the order of new copies so that wipeouts don't hide them. It first collects the wipeout
 * outlines near the copies, then tests whether at least one copy lies under such an outline. If
 * so, it shifts the copies together, so that they keep their order among themselves. Hatches that
 * lie wholly inside one of the outlines are left out: they neither cause the shift nor take part
 * in it.
 */
#include "commands/modify/above_covers.h"

#include <algorithm>
#include <deque>

#include "base/numbers.h"
#include "base/tasks.h"
#include "display/scene/scene.h"
#include "display/search/loop_edges.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// The outline of a wipeout, which may stand in a block.
class Cover {
  public:
    Cover(std::vector<P> outline, std::int32_t order)
        : outline_(std::move(outline)), edges_(outline_), order_(order) {}
    Cover(const Cover&) = delete;  // the edges refer to the outline

    bool may_hide(const Entity& entity, const BBox& box) const {
        // An object with the same order as the cover doesn't count as hidden. This cheap test
        // comes first and spares most of the work of computing lines.
        return entity.dorder < order_ && box.meets(edges_.box());
    }
    bool holds(P point) const { return geom::point_in_polygon(outline_, point); }
    /// Whether an object that is shown by these lines lies on it at all.
    bool meets(const std::vector<tess::Chords>& lines) const {
        const auto is_held = [&](P point) { return holds(point); };
        // Testing the points alone is not enough: a long line can run across the cover with both
        // ends outside it.
        return std::ranges::any_of(lines, [&](const tess::Chords& chords) {
            return std::ranges::any_of(chords.points, is_held) || crosses(chords);
        });
    }
    bool holds_whole(const Hatch& hatch) const {
        const auto is_held = [&](P point) { return holds(point); };
        return std::ranges::all_of(hatch.loops, [&](const hatch::Loop& loop) {
            return std::ranges::all_of(loop, is_held);
        });
    }

  private:
    bool crosses(const tess::Chords& chords) const {
        const std::vector<P>& points = chords.points;
        // A closed line also has a segment from its last point to its first, which is tested at
        // `i` = 0. With four points, the segments are 3-0, 0-1, 1-2 and 2-3. An open line starts
        // at 1 and has no 3-0.
        for (std::size_t i = chords.closed ? 0 : 1; i < points.size(); ++i) {
            if (edges_.near({points[i == 0 ? points.size() - 1 : i - 1], points[i]}, 0))
                return true;
        }
        return false;
    }

    // Has to be declared before `edges_`, which is built from it.
    hatch::Loop outline_;
    hatch::LoopEdges edges_;
    std::int32_t order_;
};

/// Those on which something in a box may lie.
std::deque<Cover> covers_in(const StepContext& here, const StyleContext& styles, const BBox& box) {
    // A `Cover` can be neither copied nor moved. A deque leaves its elements in place as it grows,
    // but a vector would have to move them.
    std::deque<Cover> covers;
    const Document& document = here.edit.document();
    for (const EntityIndex index : here.scene.covers()) {
        const Entity* entity = document.entity(index);
        if (!entity || !document.is_visible(*entity) || !here.scene.bounds(index).meets(box)) {
            continue;
        }
        for (tess::Chords& outline :
             tess::bounding_outlines(*entity, styles, here.pick_tolerance / 25, box)) {
            // A wipeout inside a block gets the order of the block reference, because that is the
            // object which has a place in the order of the drawing.
            if (outline.covers) covers.emplace_back(std::move(outline.points), entity->dorder);
        }
    }
    return covers;
}

std::vector<tess::Chords> lines_of(const Entity& entity, const StyleContext& styles,
                                   const BBox& box, double tolerance) {
    std::vector<tess::Chords> lines = tess::outlines(entity, styles, tolerance);
    if (!lines.empty()) return lines;
    const auto corners = box.corners();  // of a text
    return {{{corners.begin(), corners.end()}, true}};
}

}  // namespace

void rise_above_covers(const StepContext& here, std::vector<Entity>& copies) {
    if (here.scene.covers().empty()) return;
    const StyleContext& styles = here.scene.styles(here.edit.document(), here.toggles);
    std::vector<BBox> boxes(copies.size());
    tasks::for_each_index(
        copies.size(), [&](std::size_t i) { boxes[i] = tess::bounds(copies[i], styles); }, 256);
    BBox all;
    for (const BBox& box : boxes) all.add(box);
    const std::deque<Cover> covers = covers_in(here, styles, all);

    bool hidden = false;
    std::vector<Entity*> rising;
    for (std::size_t i = 0; i < copies.size(); ++i) {
        Entity& copy = copies[i];
        const Hatch* hatch = copy.hatch();
        const auto holds = [&](const Cover& cover) { return cover.holds_whole(*hatch); };
        // `holds` uses `hatch` without a check, so the test for null has to come first.
        if (hatch && std::ranges::none_of(covers, holds)) continue;
        rising.push_back(&copy);
        // One hidden copy is enough to raise them all, so the costly test is skipped once one has
        // been found.
        hidden = hidden || std::ranges::any_of(covers, [&](const Cover& cover) {
                     return cover.may_hide(copy, boxes[i]) &&
                            cover.meets(lines_of(copy, styles, boxes[i], here.pick_tolerance / 25));
                 });
    }
    if (!hidden) return;
    const auto order = [](const Entity* entity) { return entity->dorder; };
    // The lowest copy gets the order above the covers, and the others keep their distance from it.
    // With orders 3 and 7 and a target of 20, `way` is 17 and the results are 20 and 24. `rising`
    // can't be empty here, because `hidden` is only set after a copy was added. The calculation
    // uses double, because the difference of two 32-bit numbers may not fit into 32 bits.
    const double way =
        double(here.scene.order_above_covers()) - std::ranges::min(rising, {}, order)->dorder;
    for (Entity* copy : rising) copy->dorder = saturate<std::int32_t>(copy->dorder + way);
}

}  // namespace quv::commands
