#pragma once

#include <functional>

#include "model/entity.h"

// Adapts objects to the unit in which they count. Two kinds of sizes depend on it: those of
// annotative objects, which are on paper, and the scale of hatch patterns in inches.
namespace quv::tess {

/// Adapts an object to another unit, so that it shows as before. `ratio` is the new unit divided by
/// the old one: 1000 from millimetres to metres.
void fit_to_unit(Entity& entity, double ratio);
/// Adapts the scale of a hatch pattern to another unit. Leaves sizes on paper as they are.
void fit_pattern(Entity& entity, double ratio);

/// Returns the stored scale of a hatch divided by the scale that users see. It is 1 for most
/// hatches. For annotative hatches, users see the scale on paper. If their pattern is in inches,
/// the stored scale also contains the unit of the drawing: the result is the number of millimetres
/// in it.
double unit_in_scale(const Entity& entity, double unit_factor);
/// Calls `change(entity)`. During the call, an annotative hatch has the scale on paper that users
/// see. So it keeps this scale if it gets another pattern.
void change_on_paper(Entity& entity, double unit_factor,
                     const std::function<void(Entity&)>& change);

}  // namespace quv::tess
