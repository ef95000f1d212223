#pragma once

#include "commands/modify/records.h"
#include "model/entity.h"

namespace quv::commands {

/// Adds the shape and the location of an object to a record. Coordinates are rounded to a grid, so
/// that almost equal objects get equal records. The direction of a line or polyline is ignored.
/// Returns false for kinds of objects that are never compared.
bool add_shape(Record& record, const Entity& entity, double grid);

}  // namespace quv::commands
