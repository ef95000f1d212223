#include "display/tess/block.h"
#include "display/tess/parts.h"
#include "model/geometry/geom.h"

// How far a drawing reaches, for views and sheets that show all of it.
namespace quv::tess {
namespace {

/// What a block shows, in its own coordinates.
BBox extents_in(const BlockFacts& facts, const StyleContext& styles) {
    if (const BBox* known = facts.extents.find(styles.plotting)) return *known;
    BBox all;
    const BlockStyles inside(*facts.block, styles);
    for (const Entity& entity : facts.block->entities) all.add(extents(entity, *inside));
    return facts.extents.add(styles.plotting, all);
}

}  // namespace

BBox extents(const Entity& entity, const StyleContext& styles) {
    if (!entity_shows(entity, styles.layers, {}, styles.plotting, false) ||
        entity.is_construction_line())
        return {};
    const Insert* insert = entity.as<Insert>();
    if (!insert) return bounds(entity, styles);
    BBox all;
    with_cache(styles, [&](const StyleContext& context) {
        const BlockFacts* facts = block_table(context).find(insert->name.view());
        const Shown shown(entity, context);
        if (!facts || !shown) return;
        const BBox inside = extents_in(*facts, context);
        if (!inside.valid()) return;
        for (const Affine& place :
             geom::instance_transforms(*shown->as<Insert>(), facts->block->base))
            all.add(place.box_of(inside));
    });
    return all;
}

}  // namespace quv::tess
