#pragma once

#include "model/edit.h"

namespace quv {

class App;

/// Wide polylines are areas, which no linetype interrupts, but other programs have them dashed.
/// Says so once in a drawing, when a step has given one another linetype than Continuous, by
/// itself or by its layer.
void tell_of_solid_polylines(App& app, const UndoRecord& step);

}  // namespace quv
