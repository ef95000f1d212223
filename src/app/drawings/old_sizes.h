#pragma once

#include "model/edit.h"

namespace quv {

class App;

/// Tells the user how many dimensions may show an old size after an undo step has ended: the step
/// has changed the objects that they measure, but not the dimensions. old_sizes.cpp begins with the
/// rule and an example.
void tell_old_sizes(App& app, UndoRecord& step);

}  // namespace quv
