#pragma once

#include <cstddef>
#include <functional>

#include "base/memory_allowance.h"

namespace quv::platform {

/// While one of these lives, the work under the limit of this thread is asked for room before
/// it is refused a request.
class MemoryReclaimer {
  public:
    /// Frees at least so many bytes of what can be done without, or nothing when there isn't as
    /// much, and says how many. Any thread that helps with the work may call it.
    using Free = std::function<std::size_t(std::size_t missing)>;
    explicit MemoryReclaimer(Free free);
    MemoryReclaimer(const MemoryReclaimer&) = delete;
    ~MemoryReclaimer();

    /// Whether a request fits after all.
    static bool make_room_for(std::size_t bytes);
    static void note_taken(std::size_t bytes);

  private:
    Free free_;
    const MemoryAllowance* serves_ = memory_allowance;
    MemoryReclaimer* around_;
    /// What was freed but the system doesn't count as free: the program still has it.
    std::size_t recovered_ = 0;
};

}  // namespace quv::platform
