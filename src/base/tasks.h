#pragma once

#include <algorithm>
#include <atomic>
#include <cstddef>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/parallel_sort.h>
#include <tbb/task_arena.h>

#include "base/memory_allowance.h"
#include "base/thread.h"

// Spreads work over all cores by a pool of threads. Except for `discard`, each function returns
// when all of its work is done.
namespace quv::tasks {

/// Whether this process does without the pool's threads. All work then runs on the calling thread.
inline bool alone = false;

/// Whether the program was built with the thread sanitizer. The sanitizer doesn't see how the
/// pool's threads wait for each other and would report races that don't exist. So all work runs on
/// `std::thread` then.
#ifdef __SANITIZE_THREAD__
inline constexpr bool looks_for_races = true;
#else
inline constexpr bool looks_for_races = false;
#endif

/// Cuts [0, count) into at most four pieces and calls `work(begin, end)` for each on a thread of
/// its own.
template <class Work>
void in_threads(std::size_t count, std::size_t grain, const Work& work) {
    constexpr std::size_t most_threads = 4;
    const std::size_t pieces = std::min(most_threads, (count + grain - 1) / grain);
    std::vector<std::exception_ptr> failures(pieces);
    std::vector<std::thread> threads;
    for (std::size_t i = 0; i < pieces; ++i) {
        threads.push_back(start_thread([&, i, allowance = memory_allowance] {
            const UnderAllowance of_caller(allowance);
            try {
                work(count * i / pieces, count * (i + 1) / pieces);
            } catch (...) {
                failures[i] = std::current_exception();
            }
        }));
    }
    for (std::thread& thread : threads) thread.join();
    for (const std::exception_ptr& failure : failures) {
        if (failure) std::rethrow_exception(failure);
    }
}

/// Cuts [0, count) into pieces and calls `work(begin, end)` for each piece, on all cores. `grain`
/// is the least number of items for which a task of its own is worthwhile.
template <class Work>
void in_pieces(std::size_t count, std::size_t grain, const Work& work) {
    if (count <= grain || alone) {
        if (count > 0) work(std::size_t{0}, count);
        return;
    }
    if constexpr (looks_for_races) return in_threads(count, grain, work);
    // Isolation keeps the caller from doing other tasks of the pool while it waits for this work.
    // Such a task might take long, or need a mutex that the caller holds.
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_for(tbb::blocked_range<std::size_t>(0, count, grain),
                          [&, allowance = memory_allowance](const auto& piece) {
                              have_second_stack();
                              const UnderAllowance of_caller(allowance);
                              work(piece.begin(), piece.end());
                          });
    });
}

/// Calls `work(index)` for every index below `count`, on all cores.
template <class Work>
void for_each_index(std::size_t count, const Work& work, std::size_t grain = 1) {
    in_pieces(count, grain, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) work(i);
    });
}

/// Lowers `smallest` to `value` if that is less. Several threads may call this at once, for example
/// to find the first match in a long list.
inline void keep_smallest(std::atomic<std::size_t>& smallest, std::size_t value) {
    std::size_t seen = smallest.load();
    while (value < seen && !smallest.compare_exchange_weak(seen, value)) {
    }
}

/// Cuts [0, count) into pieces that take about the same time. A piece ends after `most` items, or
/// earlier when the weights of its items add up to `enough`. Returns the start of each piece, and
/// `count` as the last value.
template <class Weight>
std::vector<std::size_t> cut_by_weight(std::size_t count, std::size_t most, std::size_t enough,
                                       const Weight& weight) {
    std::vector<std::vector<std::size_t>> starts((count + most - 1) / most);
    for_each_index(starts.size(), [&](std::size_t k) {
        const std::size_t end = std::min((k + 1) * most, count);
        std::size_t total = enough;
        for (std::size_t i = k * most; i < end; ++i) {
            if (total >= enough) {
                starts[k].push_back(i);
                total = 0;
            }
            total += weight(i);
        }
    });
    std::vector<std::size_t> all;
    for (const auto& some : starts) all.insert(all.end(), some.begin(), some.end());
    all.push_back(count);
    return all;
}

/// Calls `write(index, text)` for `count` texts on all cores, and hands each text to `take` in the
/// order of the indices. Only 32 texts are in memory at a time. Their buffers are used again, since
/// allocating new ones would take longer than the writing.
template <class Write, class Take>
void write_in_order(std::size_t count, const Write& write, const Take& take) {
    std::vector<std::string> texts(std::min<std::size_t>(count, 32));
    for (std::size_t done = 0; done < count; done += texts.size()) {
        const std::size_t now = std::min(texts.size(), count - done);
        for_each_index(now, [&](std::size_t i) {
            texts[i].clear();
            write(done + i, texts[i]);
        });
        for (std::size_t i = 0; i < now; ++i) take(std::string_view(texts[i]));
    }
}

/// Destroys a value in the background, then calls `next`. Destroying a million entities takes a
/// moment, for which the user should not have to wait.
template <class Value, class Next>
void discard(Value value, const Next& next) {
    if (alone) {
        value = Value();
        return next();
    }
    auto let_go = [held = std::make_shared<Value>(std::move(value)), next] {
        have_second_stack();
        const UnderAllowance none(nullptr);
        *held = Value();
        next();
    };
    if constexpr (looks_for_races) return std::thread(std::move(let_go)).detach();
    tbb::this_task_arena::enqueue(std::move(let_go));
}
template <class Value>
void discard(Value value) {
    discard(std::move(value), [] {});
}

template <class Iterator, class Less>
void sort(Iterator begin, Iterator end, const Less& less) {
    if (alone || looks_for_races) return std::sort(begin, end, less);
    tbb::this_task_arena::isolate([&] { tbb::parallel_sort(begin, end, less); });
}

}  // namespace quv::tasks
