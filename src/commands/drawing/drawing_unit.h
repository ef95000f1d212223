#pragma once

#include "model/edit.h"
#include "model/units.h"

// The unit of a drawing, and everything that depends on it.
namespace quv::drawing_unit {

/// Sets the unit of the drawing and the format in which lengths are written. If `converts` is true,
/// also converts the model and everything that stores places or lengths there, so that all objects
/// keep their true size. Returns whether the model was converted. It is not if the unit stays the
/// same, or if the drawing had or gets no unit.
bool set(EditContext& edit, const UnitFormat& format, bool converts);

}  // namespace quv::drawing_unit
