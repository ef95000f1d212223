#pragma once

#include <functional>

#include "model/entity.h"

// Adapts objects when the unit of their coordinates changes, for instance from millimetres to
// metres. Besides coordinates, two kinds of sizes depend on the unit: sizes of annotative objects,
// which are measured on paper, and the scale of hatch patterns that are defined in inches.
namespace quv::tess {

/// Adapts an object to another unit, so that it looks the same as before. `ratio` is the new unit
/// divided by the old one: 1000 from millimetres to metres.
void fit_to_unit(Entity& entity, double ratio);
/// Adapts only the scale of a hatch pattern to another unit. `ratio` is the new unit divided by the
/// old one: 1000 from millimetres to metres.
void fit_pattern(Entity& entity, double ratio);

/// Returns the factor from the scale of a hatch that users see to the scale that the hatch stores.
/// The factor is 1 for most hatches. It differs only for an annotative hatch whose pattern is
/// defined in inches, since users see the scale that this pattern has on paper. Then the factor is
/// the length of the drawing's unit in millimetres. For example, if users see the scale 2 in a
/// drawing in metres, the hatch stores 2000.
double unit_in_scale(const Entity& entity, double unit_factor);
/// Calls `change(entity)`. During this call, a hatch has the scale that users see, even if it
/// usually stores another one (`unit_in_scale`).
void change_on_paper(Entity& entity, double unit_factor,
                     const std::function<void(Entity&)>& change);

}  // namespace quv::tess
