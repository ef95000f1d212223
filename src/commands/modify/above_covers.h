#pragma once

#include "commands/step.h"

namespace quv::commands {

/// Copies keep the draw order of their sources, so on a wipeout they might be nowhere to be
/// seen. All that come together rise above it then, as new objects lie, in their order. Only
/// hatches that reach beyond the wipeout stay: they would hide what stands there.
void rise_above_covers(const StepContext& here, std::vector<Entity>& copies);

}  // namespace quv::commands
