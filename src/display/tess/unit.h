#pragma once

#include <functional>

#include "model/entity.h"

// What shows in the unit in which its drawing counts.
namespace quv::tess {

/// For sizes on paper, and patterns in inches. `ratio` is that of the new unit to the old one: with
/// it an object shows as before.
void fit_to_unit(Entity& entity, double ratio);
/// Without sizes on paper, which stay.
void fit_pattern(Entity& entity, double ratio);

/// To users, the scale of an annotative hatch is the one on paper. In patterns that count in
/// inches the stored one holds the unit of the drawing too, and is larger by this.
double unit_in_scale(const Entity& entity, double unit_factor);
/// Changes an object whose scale is the one on paper meanwhile: another pattern keeps it.
void change_on_paper(Entity& entity, double unit_factor,
                     const std::function<void(Entity&)>& change);

}  // namespace quv::tess
