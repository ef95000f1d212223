#pragma once

#include "model/edit.h"

namespace quv {

/// What `make_room` has done: the number of bytes that it has freed, and the number of undo steps
/// that it has deleted.
struct RoomMade {
    std::size_t bytes = 0, steps = 0;
};
/// Frees at least `bytes` bytes by deleting the oldest undo steps of several drawings. Deletes
/// nothing if there aren't enough steps for that. Each drawing always keeps its newest step, and
/// the step that REDO would repeat next.
RoomMade make_room(std::span<UndoStack* const> stacks, std::size_t bytes);

}  // namespace quv
