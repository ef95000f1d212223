#pragma once

#include "model/entity.h"

// What shows in the unit in which its drawing counts.
namespace quv::tess {

/// Sizes on paper, and patterns in inches.
bool depends_on_unit(const Entity& entity);
/// `ratio` is that of the new unit to the old one: with it an object shows as before.
void fit_to_unit(Entity& entity, double ratio);

}  // namespace quv::tess
