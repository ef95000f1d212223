/*
 * Finds the uppermost object whose fill lies under at least one of the areas that the given loops
 * form. Each area becomes a Region, and the visible objects at the centre of its box are tested
 * against it, including the objects inside references. Cheap tests of type and bounding box come
 * first, and exact outlines are computed only for what passes them.
 */
#include "display/search/fill_below.h"

#include <algorithm>

#include "display/hatch/loop_cutter.h"
#include "display/search/loop_edges.h"
#include "model/geometry/geom.h"

namespace quv::hatch {
namespace {

/// Whether nothing shows through it between its edges.
bool fills(const Entity& entity) {
    // A hatch made of lines counts only if it has a background, since otherwise one sees between
    // its lines.
    if (const Hatch* hatch = entity.hatch()) return !has_lines(*hatch) || hatch->bg;
    return entity.as<Solid>() || entity.as<Donut>() || entity.as<Wipeout>();
}

/// An area without its islands, which hangs together: an edge that doesn't run through it has
/// all of it on one side.
class Region {
  public:
    // The outer outline must come first, because its box stands for the whole region. box_ reads
    // loops_ after the move, so loops_ must stay declared before it.
    explicit Region(std::vector<Loop> loops)
        : loops_(std::move(loops)), box_(box_of(loops_.front())) {}
    const BBox& box() const { return box_; }
    /// However closely each outline was looked at.
    double tolerance() const { return 2e-3 * std::max(box_.width(), box_.height()); }

    // If no edge of the fill runs through the region, a single inner point decides for all of it.
    // That point must lie in the fill, and each edge is then checked, including the one that
    // closes a loop.
    bool lies_on(std::span<const Loop> fill) {
        // Mostly nobody asks, and a whole town may be its islands.
        if (!details_) details_.emplace(loops_, box_);
        if (!point_in_loops(fill, details_->middle)) return false;
        return std::ranges::none_of(fill, [&](const Loop& loop) {
            for (std::size_t i = 0; i < loop.size(); ++i) {
                if (runs_through(loop[i], loop[(i + 1) % loop.size()])) return true;
            }
            return false;
        });
    }

  private:
    struct Details {
        Details(std::span<const Loop> loops, const BBox& box)
            : inside(loops, box), middle(place_inside(loops)), edges(loops.begin(), loops.end()) {}
        LoopCutter inside;
        P middle;
        std::vector<LoopEdges> edges;
    };
    // Judges the pieces of an edge by their midpoints. A piece close to an outline of the region
    // merely follows it, as when the fill ends exactly where the area does, and doesn't count as
    // running through.
    bool runs_through(P from, P to) const {
        if (!BBox::around(from, to).meets(box_)) return false;
        bool through = false;
        details_->inside.cut(from, to, [&](P a, P b) {
            const auto is_near = [&](const LoopEdges& edges) {
                return edges.near(midpoint(a, b), tolerance());
            };
            through |= std::ranges::none_of(details_->edges, is_near);
        });
        return through;
    }

    std::vector<Loop> loops_;
    BBox box_;
    std::optional<Details> details_;
};

bool lies_on_fill(Region& region, const Entity& entity, const Affine& place,
                  const StyleContext& styles) {
    if (!fills(entity)) return false;
    // The margin lets a fill pass whose curved edge was approximated slightly inside the region's
    // own outline.
    const BBox box = place.box_of(tess::bounds(entity, styles)).grown(region.tolerance());
    if (!box.contains(region.box())) return false;
    const double growth = std::max(geom::length_factor(place), 1e-12);
    std::vector<Loop> fill;
    // Outlines are computed before placement, so the permitted error is divided by the scale. For
    // a region 100 wide the tolerance is 0.2; at scale 10 the chords may deviate by 0.002, which
    // becomes 0.02 in the drawing. The lower limit of `growth` prevents division by zero.
    for (tess::Chords& outline : tess::outlines(entity, styles, region.tolerance() / 10 / growth)) {
        for (P& p : outline.points) p = place(p);
        fill.push_back(std::move(outline.points));
    }
    return region.lies_on(fill);
}

/// Whether a region lies on one of the fills that an object shows.
bool lies_on(Region& region, const Entity& entity, const Sight& sight) {
    const StyleContext& styles = sight.scene.styles(sight.document);
    if (!entity.as<Insert>()) return lies_on_fill(region, entity, {}, styles);
    const P middle = region.box().center();
    const auto is_other = [&](const Entity& object, const Affine& place, const StyleContext& own) {
        return !lies_on_fill(region, object, place, own);
    };
    // The visitor returns false at the first fill that matches, which ends the visit and makes it
    // return false, hence the negation.
    return !sight.blocks.visit_in_rect(sight.document, styles, entity, {middle, middle},
                                       Sought::Boxes, is_other);
}

}  // namespace

std::optional<EntityIndex> fill_below(const Sight& sight, std::span<const Loop> loops) {
    const Document& document = sight.document;
    // Kept across the areas, so the result is the uppermost fill of them all, and stays empty if
    // none is found.
    std::optional<EntityIndex> uppermost;
    for (const Area& area : nest_loops(loops)) {
        std::vector<Loop> own{loops[area.outer]};
        for (const std::size_t island : area.islands) own.push_back(loops[island]);
        Region region(std::move(own));
        // What reaches around it lies there, too.
        const P middle = region.box().center();
        sight.scene.query_visible(document, {}, {middle, middle}, [&](EntityIndex index) {
            // Skips the costly test for objects below the best one so far, as they couldn't
            // replace it.
            const bool is_lower = uppermost && is_hidden_by(document, *uppermost, index);
            if (!is_lower && lies_on(region, *document.entity(index), sight)) uppermost = index;
            return true;
        });
    }
    return uppermost;
}

}  // namespace quv::hatch
