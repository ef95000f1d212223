#pragma once

#include <atomic>
#include <chrono>
#include <future>
#include <memory>
#include <optional>

#include "base/thread.h"

namespace quv {

/// How much work of `run_with_timeout` is still waiting for a disk that has fallen silent.
inline std::atomic<int> unanswered = 0;

/// What work gives that asks a disk, or nothing if that takes so long that the disk seems to have
/// fallen silent, or if the system has no thread for it. The work then goes on alone, so it must
/// own all that it needs. Meanwhile others get less time: most likely they ask the same disk.
template <class Work>
auto run_with_timeout(Work work) -> std::optional<decltype(work())> {
    using namespace std::chrono_literals;
    const std::chrono::milliseconds longest = unanswered > 0 ? 100ms : 2s;
    std::packaged_task<decltype(work())()> task(std::move(work));
    auto result = task.get_future();
    // Set by what comes first, the end of the work or that of our patience.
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
