#pragma once

#include "model/edit.h"

namespace quv {

/// What `make_room` has freed: bytes, and the number of steps that were deleted for them.
struct RoomMade {
    std::size_t bytes = 0, steps = 0;
};
/// Deletes the oldest steps of several drawings to free so many bytes at once. Deletes nothing if
/// that isn't enough. `keep_within` says which steps always stay.
RoomMade make_room(std::span<UndoStack* const> stacks, std::size_t bytes);

}  // namespace quv
