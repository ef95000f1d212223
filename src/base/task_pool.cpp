#include "base/task_pool.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <mutex>
#include <system_error>
#include <thread>
#include <vector>

#include <tbb/global_control.h>
#include <tbb/info.h>

#include "base/tasks.h"

namespace quv::tasks {
namespace {

/// Returns how many of `wanted` additional threads the system allows. Starts the threads, lets them
/// wait until all are counted, and ends them.
std::size_t threads_granted(std::size_t wanted) {
    std::mutex mutex;
    std::condition_variable all_asked;
    bool is_done = false;
    std::vector<std::thread> threads;
    try {
        while (threads.size() < wanted) {
            threads.emplace_back([&] {
                std::unique_lock lock(mutex);
                all_asked.wait(lock, [&] { return is_done; });
            });
        }
    } catch (const std::system_error&) {
    }
    {
        const std::lock_guard lock(mutex);
        is_done = true;
    }
    all_asked.notify_all();
    for (std::thread& thread : threads) thread.join();
    return threads.size();
}

/// Makes the pool start this number of threads. The pool starts a thread only when a task needs it.
/// So this function runs one task for each thread. Every task waits until all tasks have begun, but
/// at most 0.2 seconds, so no thread can run two of them.
void meet(std::size_t threads) {
    using namespace std::chrono_literals;
    const auto latest = std::chrono::steady_clock::now() + 200ms;
    std::atomic<std::size_t> here = 0;
    for_each_index(threads, [&](std::size_t) {
        ++here;
        while (here < threads && std::chrono::steady_clock::now() < latest) {
            std::this_thread::yield();
        }
    });
}

}  // namespace

void begin_pool() {
    // The number of threads that the pool leaves to background jobs and `run_with_timeout`.
    constexpr std::size_t for_others = 3;
    const auto cores = static_cast<std::size_t>(tbb::info::default_concurrency());
    const std::size_t granted = threads_granted(cores - 1 + for_others);
    const std::size_t threads = std::max(granted, for_others) - for_others + 1;
    static const tbb::global_control limit(tbb::global_control::max_allowed_parallelism, threads);
    alone = threads == 1 && cores > 1;
    meet(threads);
}

}  // namespace quv::tasks
