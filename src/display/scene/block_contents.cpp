/*
 * Searches the blocks behind references by carrying the rectangle into the coordinates of each
 * block, and not the objects out to the drawing. `visit_reference` finds the copies of a block
 * that may meet the rectangle, and `visit_item` searches one copy and calls `visit_reference`
 * again for nested references. The public methods differ in what their callback does with the
 * objects, and a false from it ends the whole recursion. Indices of objects are kept with the
 * facts of a block, and those of arrays in `arrays_`.
 */
#include "display/scene/block_contents.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/tasks.h"
#include "display/tess/block.h"
#include "display/tess/block_table.h"
#include "display/tess/unit.h"
#include "model/geometry/geom.h"
#include "model/geometry/inverse.h"
#include "model/geometry/spatial_order.h"

namespace quv {
namespace {

// Compares the values that decide where the copies of an array lie. The comparison is exact, so
// the slightest move of the reference leads to a new entry in `arrays_`.
bool same_items(const Insert& a, const Insert& b) {
    return a.arr.same(b.arr) && a.p == b.p && a.sx == b.sx && a.sy == b.sy && a.rot == b.rot &&
           a.name.view() == b.name.view();
}

// Builds the indices of a block at the first search and keeps them with the facts of the block, so
// later searches return at the first line.
const tess::BlockPlaces& places_in(const tess::BlockFacts& facts, const StyleContext& inside) {
    if (const auto* known = facts.objects->places.find({})) return *known;
    const std::vector<Entity>& entities = facts.block->entities;
    std::vector<BBox> boxes(entities.size());
    tasks::for_each_index(
        boxes.size(), [&](std::size_t i) { boxes[i] = tess::bounds(entities[i], inside); }, 1024);
    tess::BlockPlaces places;
    // This index needs the boxes of all entities, so it is built before the loop below empties
    // some of them.
    places.boxes = index_over(boxes);
    std::vector<BBox> texts = boxes;
    std::vector<std::uint32_t> long_ones;
    for (std::uint32_t item = 0; item < boxes.size(); ++item) {
        const tess::BlockFacts* inner = tess::shown_block(entities[item], inside);
        if (!(inner ? inner->has_texts : tess::carries_text(entities[item].kind())))
            texts[item] = {};
        if (LongOutlines::is_long(entities[item])) long_ones.push_back(item);
        if (!has_center(entities[item])) boxes[item] = {};
    }
    places.centers = index_over(boxes);
    places.texts = index_over(texts);
    places.long_outlines.load(long_ones,
                              [&](std::uint32_t item) -> const Entity& { return entities[item]; });
    return facts.objects->places.add({}, std::move(places));
}

}  // namespace

struct BlockContents::Search {
    const StyleContext& styles;
    const BBox& rectangle;
    Sought sought;
    const Visit& visit;
    std::size_t most;
    int levels;
    // If true, the search fails when a block has `most` or more objects in the rectangle. If false,
    // the search visits only some of these objects.
    bool all = false;

    /// Returns the indices of the visible objects of a block that lie in the rectangle. `sought`
    /// says which of them are wanted. `placement` is the transform from the block to the drawing,
    /// and `back` its inverse.
    std::vector<std::uint32_t> find(const tess::BlockFacts& facts, const StyleContext& inside,
                                    const Affine& placement, const Affine& back) const {
        // For a rotated block, this is the box around the turned rectangle and so larger than
        // needed. A square with sides of 2, turned by 45 degrees, gives a box about 2.83 wide. So
        // a hit in an index is only a candidate.
        const BBox there = back.box_of(rectangle);
        const tess::BlockPlaces& places = places_in(facts, inside);
        const std::vector<Entity>& entities = facts.block->entities;
        std::vector<std::uint32_t> found;
        // Hidden entities don't count towards `most`. The result false asks the query to stop.
        const auto take = [&](std::uint32_t item) {
            if (inside.shows_in_block(entities[item])) found.push_back(item);
            return found.size() < most;
        };
        switch (sought) {
            case Sought::Boxes:
                places.boxes.query(there, take);
                break;
            case Sought::Centers:
                places.centers.query(there, take);
                break;
            case Sought::Outlines:
                places.long_outlines.query(there, take);
                places.boxes.query(there, [&](std::uint32_t item) {
                    const Entity& entity = entities[item];
                    // Long outlines were already handled by the query above, so they are passed
                    // over here. True means that the query goes on.
                    return LongOutlines::is_long(entity) || !runs_through(entity, there) ||
                           take(item);
                });
        }
        // Texts may reach beyond the box that the index has for them, so they are searched again
        // in a larger rectangle. Centers need no such margin.
        const double beyond = tess::beyond_box(placement, facts);
        if (beyond > 0 && sought != Sought::Centers)
            places.texts.query(back.box_of(rectangle.grown(beyond)), take);
        // The queries may report a text twice, and in any order. Sorting puts the objects back in
        // the order of the block, and brings duplicates together for `unique`.
        std::ranges::sort(found);
        found.erase(std::unique(found.begin(), found.end()), found.end());
        return found;
    }
};

bool BlockContents::visit_in_rect(const StyleContext& styles, const Entity& reference,
                                  const BBox& rectangle, Sought sought, const Visit& visit,
                                  int levels, const Affine& around) {
    const Insert* insert = reference.as<Insert>();
    const Search search{styles, rectangle, sought, visit, display_budget, levels};
    // An entity that is not a reference has nothing to visit, which counts as a completed search.
    return !insert || visit_reference(search, *insert, around, 0);
}

bool BlockContents::visit_all_in_rect(const StyleContext& styles, const Entity& reference,
                                      const BBox& rectangle, Sought sought, const Visit& visit,
                                      std::size_t most) {
    const Insert* insert = reference.as<Insert>();
    constexpr int levels = tess::deepest_reference + 1;
    const Search search{styles, rectangle, sought, visit, most, levels, true};
    return !insert || visit_reference(search, *insert, {}, 0);
}

bool BlockContents::visit_shown(const StyleContext& styles, const Entity& entity,
                                const BBox& rectangle, const VisitShown& visit,
                                tess::Annotations annotations) {
    // An entity that is not a reference goes straight to `visit`, without a test against the
    // rectangle.
    if (!entity.as<Insert>()) return visit(entity, styles);
    std::vector<Entity> pieces;
    const auto visit_placed = [&](const Entity& object, const Affine& placement,
                                  const StyleContext& inside) {
        // Skips block references. The objects in their blocks are visited separately.
        if (object.as<Insert>()) return true;
        pieces.clear();
        tess::add_placed(object, placement, inside, pieces, annotations);
        // One object can become several pieces. The first piece that `visit` refuses ends the
        // search, not just this loop.
        return std::ranges::all_of(pieces,
                                   [&](const Entity& piece) { return visit(piece, inside); });
    };
    return visit_in_rect(styles, entity, rectangle, Sought::Outlines, visit_placed);
}

bool BlockContents::shows_in(const StyleContext& styles, const Entity& entity,
                             const BBox& rectangle, double tolerance) {
    // The callback answers true, to go on, as long as objects miss the rectangle. The first that
    // meets it stops the search, and the false that `visit_shown` then returns means that
    // something shows.
    const auto lies_beside = [&](const Entity& shown, const StyleContext& own) {
        return !tess::meets(shown, own, rectangle, tolerance);
    };
    return !visit_shown(styles, entity, rectangle, lies_beside, tess::Annotations::Apart);
}

bool BlockContents::lies_in(const StyleContext& styles, const Entity& entity, const BBox& box,
                            const BBox& rectangle, double tolerance) {
    if (rectangle.contains(box)) return true;
    const BBox inner = rectangle.grown(tolerance);  // objects that end at an edge lie inside
    // Four strips cover what `box` has outside the rectangle: left, right, below and above. If
    // `box` goes from 0 to 10 both ways, the rectangle from 2 to 8, and the tolerance is 0.1, the
    // left strip has x from 0 to 1.9 and the right one x from 8.1 to 10. Where `box` doesn't stick
    // out, the strip has its minimum above its maximum, and `shows` skips it as invalid.
    const BBox beyond[] = {{box.min, {inner.min.x, box.max.y}},
                           {{inner.max.x, box.min.y}, box.max},
                           {box.min, {box.max.x, inner.min.y}},
                           {{box.min.x, inner.max.y}, box.max}};
    const auto shows = [&](const BBox& part) {
        return part.valid() && shows_in(styles, entity, part, tolerance);
    };
    return shows(rectangle) && std::ranges::none_of(beyond, shows);
}

std::vector<Entity> BlockContents::explode_inserts_in_rect(const StyleContext& styles,
                                                           const Entity& reference,
                                                           const BBox& rectangle, Sought sought,
                                                           tess::Annotations annotations,
                                                           std::size_t most, int levels) {
    std::vector<Entity> pieces;
    const Visit place = [&](const Entity& object, const Affine& placement,
                            const StyleContext& inside) {
        // The limit is tested before an object is placed, so the pieces of the last object may
        // exceed `most`.
        if (pieces.size() >= most) return false;
        const std::size_t first = pieces.size();
        tess::add_placed(object, placement, inside, pieces, annotations);
        // Converts from the unit of the block to that of the drawing. With a factor of 2 in the
        // drawing and 4 in the block, the ratio is 0.5. Only the pieces just added are converted,
        // from `first` on, since earlier ones have been through this already.
        const double unit_ratio = styles.unit_factor / inside.unit_factor;
        for (std::size_t i = first; unit_ratio != 1 && i < pieces.size(); ++i) {
            tess::fit_to_unit(pieces[i], unit_ratio);
        }
        return true;
    };
    if (const Insert* insert = reference.as<Insert>()) {
        const Search search{styles, rectangle, sought, place, most, levels};
        visit_reference(search, *insert, {}, 0);
    }
    return pieces;
}

// Returns the entry for an array, and makes it if there is none. The reference holds only until
// the next call, because a new entry can move or delete the others.
const BlockContents::Items& BlockContents::items_of(const Insert& insert,
                                                    const tess::BlockFacts& block) {
    constexpr std::size_t most_arrays = 16;
    for (const Items& items : arrays_) {
        // The number of the block is compared too, so an entry made for another block with the
        // same name isn't used.
        if (items.block == block.number && same_items(items.insert, insert)) return items;
    }
    // Removes the entry that was added first, even if it was used recently.
    if (arrays_.size() == most_arrays) arrays_.erase(arrays_.begin());
    std::vector<Affine> placements = geom::instance_transforms(insert, block.block->base);
    std::vector<BBox> boxes;
    for (const Affine& placement : placements) boxes.push_back(placement.box_of(block.box));
    arrays_.push_back({insert, block.number, std::move(placements), index_over(boxes)});
    return arrays_.back();
}

/// Visits the objects that a reference shows. If the reference lies in a block, `around` is the
/// placement of that block in the drawing.
bool BlockContents::visit_reference(const Search& search, const Insert& insert,
                                    const Affine& around, int depth) {
    const tess::BlockFacts* block = tess::block_table(search.styles).find(insert.name.view());
    const auto back = geom::inverse(around);
    // The depth limit also ends the recursion if a block contains itself. With `levels` 1, the
    // objects of the block itself are visited, but nested references aren't followed. These cases
    // return true, since false would stop the search for the other objects as well.
    if (!block || !back || depth >= search.levels) return true;
    if (!tess::shows_anything(insert, search.styles, depth)) return true;
    // A single reference has just one placement, so it needs no index and no place in `arrays_`.
    if (!insert.arr) {
        const Affine placement = geom::instance_transforms(insert, block->block->base).front();
        return visit_item(search, *block, around * placement, depth);
    }
    const Items& items = items_of(insert, *block);
    // How far texts may reach beyond the box around one copy of the block.
    const double text_reach = block->text_reach * geom::length_factor(around) *
                              std::sqrt(std::abs(insert.sx * insert.sy));
    std::vector<std::uint32_t> met;
    // The index has its boxes in the coordinates of the surrounding block. The rectangle is grown
    // before it is carried there, so `text_reach` has to be a length in the drawing. For scales of
    // 2 and 8, the root gives a factor of 4.
    items.index.query(back->box_of(search.rectangle.grown(text_reach)), [&](std::uint32_t item) {
        met.push_back(item);
        return met.size() < search.most;
    });
    // Too many copies fail only a search for all objects. Other searches go on with the copies
    // that were found so far.
    if (search.all && met.size() >= search.most) return false;
    std::ranges::sort(met);
    // Copies of the placements in `items`. Visiting a nested array may delete `items`.
    std::vector<Affine> placements;
    for (const std::uint32_t item : met) placements.push_back(around * items.placements[item]);
    return std::ranges::all_of(placements, [&](const Affine& placement) {
        return visit_item(search, *block, placement, depth);
    });
}

bool BlockContents::visit_item(const Search& search, const tess::BlockFacts& block,
                               const Affine& placement, int depth) {
    const auto back = geom::inverse(placement);
    // A placement without an inverse can't carry the rectangle into the block, so this copy is
    // skipped.
    if (!back) return true;
    // These styles live only as long as this call, so a callback must not keep a reference to the
    // `inside` that it receives.
    const BlockStyles styles(*block.block, search.styles);
    const std::vector<std::uint32_t> found = search.find(block, *styles, placement, *back);
    // A search stops at `most` hits, so exactly `most` can also mean that there are more. That is
    // why equality fails too.
    if (search.all && found.size() >= search.most) return false;
    for (const std::uint32_t item : found) {
        const Entity& entity = block.block->entities[item];
        const Insert* insert = entity.as<Insert>();
        // `placement` already includes all surrounding blocks, so the nested reference gets it as
        // its `around`.
        if (insert && !visit_reference(search, *insert, placement, depth + 1)) return false;
        if (!search.visit(entity, placement, *styles)) return false;
    }
    return true;
}

}  // namespace quv
