#pragma once

#include "commands/modify/records.h"
#include "model/entity.h"

namespace quv::commands {

/// Adds what the shape of an object is compared by: where it lies on a grid, but not where it
/// begins or which way it runs. False for kinds that are never compared.
bool add_shape(Record& record, const Entity& entity, double grid);

}  // namespace quv::commands
