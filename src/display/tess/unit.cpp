#include "display/tess/unit.h"

#include "display/hatch/hatch.h"
#include "model/styles.h"

namespace quv::tess {
namespace {

bool has_pattern_in_inches(const Entity& entity) {
    const Hatch* hatch = entity.hatch();
    if (!hatch || hatch->htype != HatchType::Pattern) return false;
    const hatch::Pattern* pattern = hatch::find_pattern(hatch->pattern);
    return !pattern || !pattern->metric;
}

}  // namespace

bool depends_on_unit(const Entity& entity) {
    return entity.anno_scales() || has_pattern_in_inches(entity);
}

void fit_to_unit(Entity& entity, double ratio) {
    if (entity.anno_scales()) {
        scale_annotation(entity.geom, ratio);
        scale_own_height(entity.geom, ratio);
    }
    if (has_pattern_in_inches(entity)) {
        std::get<Shared<Hatch>>(entity.geom).edit().scale *= ratio;
    }
}

}  // namespace quv::tess
