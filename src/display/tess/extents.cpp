#include <algorithm>
#include <unordered_set>

#include "display/tess/around_all.h"
#include "display/tess/block.h"
#include "display/tess/curves.h"
#include "display/tess/parts.h"

// Measures how far a drawing reaches, for views and layouts that show all of it.
namespace quv::tess {
namespace {

/// Returns a block and all blocks that it shows at any depth, except for blocks whose extents are
/// known. Inner blocks come first, so the blocks can be measured in this order. Recursion would
/// need too much stack, because files may nest blocks thousands of times.
std::vector<const BlockFacts*> to_be_measured(const BlockFacts& facts, const BlockTable& blocks) {
    std::vector<const BlockFacts*> found;
    std::unordered_set<const BlockFacts*> met;
    const auto add = [&](const BlockFacts* block) {
        if (!block->extents.find({}) && met.insert(block).second) found.push_back(block);
    };
    add(&facts);
    for (std::size_t i = 0; i < found.size(); ++i) {
        for (const BlockFacts::Inner& inner : found[i]->inner) {
            if (inner.number > 0) add(blocks.find(inner.name));
        }
    }
    std::ranges::sort(found, {}, &BlockFacts::rank);
    return found;
}

/// Returns the bounding box of everything that an entity shows. `around` is the block in which the
/// entity lies; null if it lies in no block.
BBox extents(const Entity& entity, const StyleContext& styles, const BlockFacts* around,
             const BBox& known);

/// Returns the bounding box of everything that a block shows, in coordinates of the block.
const BBox& extents(const BlockFacts& facts, const StyleContext& styles) {
    if (const BBox* known = facts.extents.find({})) return *known;
    for (const BlockFacts* block : to_be_measured(facts, block_table(styles))) {
        const BlockStyles inside(*block->block, styles);
        const std::vector<Entity>& entities = block->block->entities;
        const auto box_of = [&](std::size_t i, const BBox& known) {
            return extents(entities[i], *inside, block, known);
        };
        block->extents.add({}, around_all(entities.size(), box_of));
    }
    return *facts.extents.find({});
}

BBox extents(const Entity& entity, const StyleContext& styles, const BlockFacts* around,
             const BBox& known) {
    const bool shows = around ? styles.shows_in_block(entity, true)
                              : entity_shows(entity, styles.layers, {}, styles.plotting, false);
    if (!shows || entity.is_construction_line()) return {};
    const Insert* insert = entity.as<Insert>();
    BBox all;
    if (const Spline* spline = entity.as<Spline>()) {
        // Measures the spline itself, because its control points may lie far away from it.
        const BBox shaping = bounds(entity, styles);
        if (known.contains(shaping)) return all;
        for (const P p : spline_chords(*spline, tolerance_for(shaping))) all.add(p);
        return all;
    }
    if (!insert) return bounds(entity, styles);
    const BlockFacts* facts = block_table(styles).find(insert->name.view());
    // A block inside the block `around` has a lower rank than `around`. Otherwise, the two blocks
    // contain each other, and measuring them would never end.
    if (!facts || (around && facts->rank >= around->rank)) return all;
    const Shown shown(entity, styles);
    return shown ? shown_box(*shown->as<Insert>(), *facts, extents(*facts, styles)) : all;
}

}  // namespace

BBox extents(const Entity& entity, const StyleContext& styles, const BBox& known) {
    BBox all;
    with_cache(styles, [&](const StyleContext& context) {
        all = extents(entity, context, nullptr, known);
    });
    return all;
}

}  // namespace quv::tess
