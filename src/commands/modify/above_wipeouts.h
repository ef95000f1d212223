#pragma once

#include "commands/step.h"

namespace quv::commands {

/// Raises copies of objects above wipeouts that would hide them. A copy has the draw order of its
/// original, which may be below a wipeout at the new place.
///
/// If a wipeout hides any copy, all copies are raised above all wipeouts and keep their order among
/// each other. A hatch that reaches beyond the wipeouts is not raised, because it would hide other
/// objects there.
void raise_above_wipeouts(const StepContext& here, std::vector<Entity>& copies);

}  // namespace quv::commands
