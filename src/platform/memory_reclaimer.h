#pragma once

#include <cstddef>
#include <functional>

#include "base/memory_allowance.h"

namespace quv::platform {

/// Frees memory that the program can do without, such as old undo steps, before a request for
/// memory is refused. This works as long as the object lives. The object belongs to the
/// `MemoryLimit` of the thread that creates it, and only serves requests under that limit.
class MemoryReclaimer {
  public:
    /// Frees at least `missing` bytes and returns how many it has freed. If it can't free so many,
    /// it frees nothing and returns 0. Any thread that works under the same `MemoryLimit` may call
    /// this function.
    using Free = std::function<std::size_t(std::size_t missing)>;
    explicit MemoryReclaimer(Free free);
    MemoryReclaimer(const MemoryReclaimer&) = delete;
    ~MemoryReclaimer();

    /// Frees memory for a request. Returns whether there is enough now.
    static bool make_room_for(std::size_t bytes);
    static void note_taken(std::size_t bytes);

  private:
    Free free_;
    const MemoryAllowance* serves_ = memory_allowance;
    MemoryReclaimer* around_;
    /// Bytes that were freed and are not in use again. The system doesn't count them as free, since
    /// the C library keeps them for the program.
    std::size_t recovered_ = 0;
};

}  // namespace quv::platform
