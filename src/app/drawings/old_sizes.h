#pragma once

#include "model/edit.h"

namespace quv {

class App;

/// Tells the user how many dimensions may show an old size after an edit. For example, the edit has
/// made a wall longer, but has not changed the dimension of the wall.
void tell_old_sizes(App& app, UndoRecord& step);

}  // namespace quv
