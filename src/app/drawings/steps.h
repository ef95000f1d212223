#pragma once

#include "model/step_memory.h"

namespace quv {

class App;

namespace steps {

/// Carries out UNDO, which takes back the newest step. A running command is ended first. If it has
/// changed nothing yet, that is all. While areas are picked for a hatch, only the last area is
/// removed, and the command goes on.
void undo(App& app);
/// Carries out REDO: repeats the step that was undone last. Ends a running command first.
void redo(App& app);
bool can_undo(App& app);
bool can_redo(App& app);
/// Puts the drawing back to its state before or after a step, and updates everything that shows it.
void go(App& app, const UndoRecord& step, Half half);

/// Deletes the oldest steps if those of all drawings take more than a quarter of the machine's
/// memory.
void keep_within_memory(App& app);
/// Deletes the oldest steps of all drawings to free so many bytes for an edit.
RoomMade make_room(App& app, std::size_t bytes);

}  // namespace steps
}  // namespace quv
