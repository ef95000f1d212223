#pragma once

#include "model/step_memory.h"

namespace quv {

class App;

namespace steps {

/// Carries out UNDO, which takes back the newest undo step. Ends a running command first. If that
/// command has changed nothing yet, no step is taken back. While areas are picked for a hatch, only
/// removes the last area, and the command goes on.
void undo(App& app);
/// Carries out REDO: repeats the step that was undone last. Ends a running command first.
void redo(App& app);
bool can_undo(App& app);
bool can_redo(App& app);
/// Puts the drawing back to its state before or after an undo step, and updates what the user sees.
void go(App& app, const UndoRecord& step, Half half);

/// Deletes the oldest undo steps if the steps of all drawings take more than a quarter of the
/// machine's memory.
void keep_within_memory(App& app);
/// Deletes the oldest undo steps of all drawings until `bytes` of memory are free for an edit.
RoomMade make_room(App& app, std::size_t bytes);

}  // namespace steps
}  // namespace quv
