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
/// Adapts the scale of a hatch pattern to another unit. Doesn't change the sizes of annotative
/// objects.
void fit_pattern(Entity& entity, double ratio);

/// Returns the stored scale of a hatch divided by the scale that users see. The result is 1 for
/// most hatches. It differs only for an annotative hatch whose pattern is defined in inches. Users
/// see its scale on paper. The stored scale is this scale, multiplied by the length of the
/// drawing's unit in millimetres. So the result is this length: 1000 in a drawing in metres.
double unit_in_scale(const Entity& entity, double unit_factor);
/// Calls `change(entity)`. If the entity is an annotative hatch, its scale during the call is the
/// one that users see: the scale on paper. So if `change` gives the hatch another pattern, users
/// still see the same scale.
void change_on_paper(Entity& entity, double unit_factor,
                     const std::function<void(Entity&)>& change);

}  // namespace quv::tess
