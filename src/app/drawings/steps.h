#pragma once

#include "model/step_memory.h"

namespace quv {

class App;

namespace steps {

/// Takes back what the running command has done so far, and ends it. That is all when it has
/// changed nothing yet. Of areas that are picked for a hatch only the last one goes.
void undo(App& app);
/// Ends a running command first.
void redo(App& app);
bool can_undo(App& app);
bool can_redo(App& app);
/// Puts the drawing back to before (or after) a step, wherever that was made.
void go(App& app, const UndoRecord& step, Half half);

/// Lets go of the oldest steps when those of all drawings take a quarter of the
/// machine's memory.
void keep_within_memory(App& app);
/// The same when an edit needs so many bytes that aren't free.
RoomMade make_room(App& app, std::size_t bytes);

}  // namespace steps
}  // namespace quv
