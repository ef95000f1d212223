#pragma once

#include "commands/modify/records.h"
#include "model/entity.h"

namespace quv::commands {

/// Adds the shape and place of an object to a record, rounded to a grid. The direction of a line or
/// polyline doesn't count. Returns false for kinds of objects that are never compared.
bool add_shape(Record& record, const Entity& entity, double grid);

}  // namespace quv::commands
