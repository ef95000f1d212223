#pragma once

#include "model/edit.h"

namespace quv {

class App;

// UNDO and REDO, which end a running command first.
namespace steps {

void undo(App& app);
void redo(App& app);
/// Puts the drawing back to before (or after) a step, wherever that was made.
void go(App& app, const UndoRecord& step, Half half);

/// Lets go of the oldest steps when those of all drawings take a quarter of the
/// machine's memory.
void keep_within_memory(App& app);

}  // namespace steps
}  // namespace quv
