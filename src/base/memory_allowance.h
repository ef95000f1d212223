#pragma once

#include <atomic>
#include <cstddef>
#include <utility>

namespace quv {

/// What some work may take of the machine's memory. It goes with the work to whichever
/// threads do it.
struct MemoryAllowance {
    std::size_t kept_back = 0;  // so much has to stay free once the work is a large one
    std::atomic<std::size_t> taken = 0;
    /// What blocks have taken since the last look: many together are a large request, too.
    std::atomic<std::size_t> unnoticed = 0;
};

/// Of the work that this thread does now; null when nothing limits it.
inline constinit thread_local MemoryAllowance* memory_allowance = nullptr;

/// While one of these lives, its thread works with the allowance.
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
