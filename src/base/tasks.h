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

// The shared task pool. The caller waits for all of the work.
namespace quv::tasks {

/// Set in a process without the pool's threads: the caller does all of the work.
inline bool alone = false;

/// The thread sanitizer doesn't see how the pool's threads wait for each other, and would report
/// races where there are none. Under the sanitizer all work goes to `std::thread` instead.
#ifdef __SANITIZE_THREAD__
inline constexpr bool looks_for_races = true;
#else
inline constexpr bool looks_for_races = false;
#endif

/// Calls `work(begin, end)` for a few pieces of [0, count), each in a thread of its own.
template <class Work>
void in_threads(std::size_t count, std::size_t grain, const Work& work) {
    constexpr std::size_t most = 4;
    const std::size_t pieces = std::min(most, (count + grain - 1) / grain);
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

/// Calls `work(begin, end)` for pieces of [0, count) on all cores; `grain` is
/// the smallest piece worth a task.
template <class Work>
void in_pieces(std::size_t count, std::size_t grain, const Work& work) {
    if (count <= grain || alone) {
        if (count > 0) work(std::size_t{0}, count);
        return;
    }
    if constexpr (looks_for_races) return in_threads(count, grain, work);
    // While it waits for the others, the caller begins nothing else: that might take long, or
    // ask for what the caller has locked.
    tbb::this_task_arena::isolate([&] {
        tbb::parallel_for(tbb::blocked_range<std::size_t>(0, count, grain),
                          [&, allowance = memory_allowance](const auto& piece) {
                              have_second_stack();
                              const UnderAllowance of_caller(allowance);
                              work(piece.begin(), piece.end());
                          });
    });
}

/// Calls `work(index)` for every index, on all cores.
template <class Work>
void for_each_index(std::size_t count, const Work& work, std::size_t grain = 1) {
    in_pieces(count, grain, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) work(i);
    });
}

/// For a search on all cores, of which the first find counts.
inline void keep_smallest(std::atomic<std::size_t>& smallest, std::size_t value) {
    std::size_t seen = smallest.load();
    while (value < seen && !smallest.compare_exchange_weak(seen, value)) {
    }
}

/// Cuts [0, count) into pieces that take about as long as each other: of `most` items,
/// or of fewer when these weigh `enough` together. Gives where they begin, and the end.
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

/// Writes texts on all cores, `write(index, text)`, and hands them over in their order.
/// Only some are in memory at a time, and always in the same: fresh memory would take
/// longer than writing.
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

/// Destroys a value in the background, then calls `next`: letting go of a million
/// objects takes a moment that nobody should wait for.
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
