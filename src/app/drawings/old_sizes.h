#pragma once

#include "model/edit.h"

namespace quv {

class App;

/// Dimensions measure points of their own. Tells how many a closed step has left behind: they
/// still show the size that something had before. Says nothing of one that may be right, nor of
/// those that the command has told of as left out.
void tell_old_sizes(App& app, UndoRecord& step);

}  // namespace quv
