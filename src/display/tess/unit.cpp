#include "display/tess/unit.h"

#include "display/hatch/hatch.h"
#include "model/styles/styles.h"

namespace quv::tess {
namespace {

/// Whether an entity is a hatch whose pattern is defined in inches. Solid fills count, too: they
/// keep a scale for a pattern that they may get later.
bool has_pattern_in_inches(const Entity& entity) {
    const Hatch* hatch = entity.hatch();
    return hatch && !hatch::drawn_pattern(hatch->pattern).metric;
}

double& scale_of(Entity& hatch) { return std::get<Shared<Hatch>>(hatch.geom).edit().scale; }

}  // namespace

void fit_to_unit(Entity& entity, double ratio) {
    if (entity.anno_scales()) {
        scale_annotation(entity.geom, ratio);
        scale_own_height(entity.geom, ratio);
    }
    fit_pattern(entity, ratio);
}

void fit_pattern(Entity& entity, double ratio) {
    if (ratio != 1 && has_pattern_in_inches(entity)) scale_of(entity) *= ratio;
}

double unit_in_scale(const Entity& entity, double unit_factor) {
    return has_pattern_in_inches(entity) && entity.anno_scales() ? unit_factor : 1;
}

void change_on_paper(Entity& entity, double unit_factor,
                     const std::function<void(Entity&)>& change) {
    if (!entity.hatch() || !entity.anno_scales()) return change(entity);
    const double unit = unit_in_scale(entity, unit_factor);
    const double stored = entity.hatch()->scale, on_paper = stored / unit;
    scale_of(entity) = on_paper;
    change(entity);
    const double unit_now = unit_in_scale(entity, unit_factor);
    // If nothing has changed the scale, keeps exactly the stored number. Calculating it again could
    // change its last digit.
    const bool stays = entity.hatch()->scale == on_paper && unit_now == unit;
    scale_of(entity) = stays ? stored : entity.hatch()->scale * unit_now;
}

}  // namespace quv::tess
