#pragma once

#include "model/edit.h"

namespace quv {

struct RoomMade {
    std::size_t bytes = 0, steps = 0;
};
/// The oldest steps of several drawings make room for so many bytes at once. All stay when they
/// hold less. `keep_within` says which go first.
RoomMade make_room(std::span<UndoStack* const> stacks, std::size_t bytes);

}  // namespace quv
