#include <algorithm>
#include <unordered_set>

#include "display/tess/around_all.h"
#include "display/tess/block.h"
#include "display/tess/curves.h"
#include "display/tess/parts.h"

// How far a drawing reaches, for views and sheets that show all of it.
namespace quv::tess {
namespace {

/// A block and those that it shows at any depth, as far as they aren't measured. Inner blocks
/// come first: files nest them so deep that no stack would hold a call for each.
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

/// `around` is the block that shows the entity; none in the drawing itself.
BBox extents(const Entity& entity, const StyleContext& styles, const BlockFacts* around,
             const BBox& known);

/// In the block's own coordinates.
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
        // The points that shape it lie beside it.
        const BBox shaping = bounds(entity, styles);
        if (known.contains(shaping)) return all;
        for (const P p : spline_chords(*spline, tolerance_for(shaping))) all.add(p);
        return all;
    }
    if (!insert) return bounds(entity, styles);
    const BlockFacts* facts = block_table(styles).find(insert->name.view());
    // Blocks may show each other in a circle.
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
