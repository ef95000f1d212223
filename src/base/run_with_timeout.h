#pragma once

#include <atomic>
#include <chrono>
#include <future>
#include <memory>
#include <optional>

#include "base/thread.h"

namespace quv {

/// How many calls of `run_with_timeout` have returned without a result while their work still waits
/// for a disk.
inline std::atomic<int> unanswered = 0;

/// Does work that reads from a disk, and returns its result. The work runs on a thread of its own,
/// because a network disk may never answer. Returns nothing if the work takes more than two
/// seconds, or if the system refuses to start the thread.
///
/// After a timeout the work goes on by itself, so it must own all that it needs. Until that work
/// ends, other calls wait only 0.1 seconds: most likely they ask the same disk.
template <class Work>
auto run_with_timeout(Work work) -> std::optional<decltype(work())> {
    using namespace std::chrono_literals;
    const std::chrono::milliseconds longest = unanswered > 0 ? 100ms : 2s;
    std::packaged_task<decltype(work())()> task(std::move(work));
    auto result = task.get_future();
    // Becomes true when the work ends or when the time is over, whichever comes first.
    const auto is_decided = std::make_shared<std::atomic<bool>>(false);
    const bool is_asked = start_detached_thread([task = std::move(task), is_decided]() mutable {
        task();
        if (is_decided->exchange(true)) --unanswered;
    });
    if (!is_asked) return std::nullopt;
    const bool is_late = result.wait_for(longest) != std::future_status::ready;
    if (is_late && !is_decided->exchange(true)) {
        ++unanswered;
        return std::nullopt;
    }
    return result.get();
}

}  // namespace quv
