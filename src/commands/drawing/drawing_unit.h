#pragma once

#include "model/edit.h"
#include "model/units.h"

// Changes the unit of a drawing, and everything that depends on this unit.
namespace quv::drawing_unit {

/// Sets the unit of the drawing and the format in which lengths are written. If `converts` is true,
/// also converts the coordinates and lengths of the model, so that all objects keep their true
/// size.
///
/// Returns whether the model was converted. It isn't converted if the unit stays the same, or if
/// the drawing had no unit before or has none now.
bool set(EditContext& edit, const UnitFormat& format, bool converts);

}  // namespace quv::drawing_unit
