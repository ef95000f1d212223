#pragma once

#include "model/edit.h"
#include "model/units.h"

// In which unit a drawing counts, and what depends on it.
namespace quv::drawing_unit {

/// Sets how the drawing counts and writes lengths. When the model is converted, all of it
/// keeps its true size, and everything that knows places or lengths there follows.
/// Whether it has been: not between units that are the same or no units.
bool set(EditContext& edit, const UnitFormat& format, bool converts);

}  // namespace quv::drawing_unit
