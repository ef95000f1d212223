#pragma once

#include "commands/step.h"

namespace quv::commands {

/// Raises copies above the wipeouts that would hide them. Copies keep the draw order of their
/// sources, so on a wipeout they may lie below it.
///
/// If a wipeout hides any copy, all copies are raised above all wipeouts and keep their order among
/// each other. Hatches stay where they are if they reach beyond the wipeouts, since they would hide
/// other objects there.
void rise_above_covers(const StepContext& here, std::vector<Entity>& copies);

}  // namespace quv::commands
