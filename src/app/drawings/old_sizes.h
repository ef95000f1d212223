#pragma once

#include "model/edit.h"

namespace quv {

class App;

/// Tells the user how many dimensions may show the size that something had before a closed step.
/// Dimensions measure points of their own and follow no object.
void tell_old_sizes(App& app, UndoRecord& step);

}  // namespace quv
