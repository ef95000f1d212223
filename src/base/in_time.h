#pragma once

#include <chrono>
#include <future>
#include <memory>
#include <optional>

#include "base/thread.h"

namespace quv {

/// What work gives that asks a disk, or nothing if that takes so long that the disk seems to have
/// fallen silent. The work then goes on alone, so it must own all that it needs.
template <class Work>
auto in_time(Work work) -> std::optional<decltype(work())> {
    constexpr std::chrono::seconds longest{2};
    std::packaged_task<decltype(work())()> task(std::move(work));
    auto result = task.get_future();
    start_thread(std::move(task)).detach();
    if (result.wait_for(longest) != std::future_status::ready) return std::nullopt;
    return result.get();
}

}  // namespace quv
