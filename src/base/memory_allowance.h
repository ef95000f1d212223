#pragma once

#include <atomic>
#include <cstddef>
#include <utility>

namespace quv {

/// How much memory a piece of work has taken, and how much it must leave free. All threads that
/// help with the work share its allowance. `MemoryLimit` (platform/memory.h) enforces it.
struct MemoryAllowance {
    /// How many bytes of the machine's memory must stay free after a piece of work has taken more
    /// than 512 MB. Before that, 128 MB are enough.
    std::size_t kept_back = 0;
    std::atomic<std::size_t> taken = 0;
    /// Bytes of new blocks that are not counted in `taken` yet. Their sum is added to `taken` when
    /// it is large enough for a check of the free memory. A check for each block would be slow.
    std::atomic<std::size_t> unnoticed = 0;
};

/// The allowance of the work that this thread does now; null when nothing limits the thread.
inline constinit thread_local MemoryAllowance* memory_allowance = nullptr;

/// Gives the current thread an allowance for the lifetime of this object. The destructor restores
/// the previous allowance.
class UnderAllowance {
  public:
    explicit UnderAllowance(MemoryAllowance* allowance)
        : before_(std::exchange(memory_allowance, allowance)) {}
    UnderAllowance(const UnderAllowance&) = delete;
    ~UnderAllowance() { memory_allowance = before_; }

  private:
    MemoryAllowance* before_;
};

}  // namespace quv
