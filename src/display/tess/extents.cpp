#include "display/tess/block.h"
#include "display/tess/parts.h"
#include "model/geometry/geom.h"

// How far a drawing reaches, for views and sheets that show all of it.
namespace quv::tess {

BBox reference_extents(const Insert& insert, const BlockFacts& facts) {
    BBox all;
    if (!facts.extents.valid()) return all;
    for (const Affine& placement : geom::instance_transforms(insert, facts.block->base))
        all.add(placement.box_of(facts.extents));
    return all;
}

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
        if (facts && shown) all = reference_extents(*shown->as<Insert>(), *facts);
    });
    return all;
}

}  // namespace quv::tess
