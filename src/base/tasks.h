#pragma once

#include <cstddef>
#include <functional>
#include <memory>
#include <utility>

#include <tbb/blocked_range.h>
#include <tbb/parallel_for.h>
#include <tbb/parallel_sort.h>
#include <tbb/task_arena.h>

// The shared task pool. The caller waits for all of the work.
namespace quv::tasks {

/// Calls `work(begin, end)` for pieces of [0, count) on all cores; `grain` is
/// the smallest piece worth a task.
template <class Work>
void in_pieces(std::size_t count, std::size_t grain, const Work& work) {
    if (count <= grain) {
        if (count > 0) work(std::size_t{0}, count);
        return;
    }
    tbb::parallel_for(
        tbb::blocked_range<std::size_t>(0, count, grain),
        [&](const tbb::blocked_range<std::size_t>& piece) { work(piece.begin(), piece.end()); });
}

/// Calls `work(index)` for every index, on all cores.
template <class Work>
void for_each_index(std::size_t count, const Work& work, std::size_t grain = 1) {
    in_pieces(count, grain, [&](std::size_t begin, std::size_t end) {
        for (std::size_t i = begin; i < end; ++i) work(i);
    });
}

/// Destroys a value in the background, then calls `next`: letting go of a million
/// objects takes a moment that nobody should wait for.
template <class Value, class Next>
void discard(Value value, const Next& next) {
    tbb::this_task_arena::enqueue([held = std::make_shared<Value>(std::move(value)), next] {
        *held = Value();
        next();
    });
}
template <class Value>
void discard(Value value) {
    discard(std::move(value), [] {});
}

template <class Iterator, class Less>
void sort(Iterator begin, Iterator end, const Less& less) {
    tbb::parallel_sort(begin, end, less);
}

}  // namespace quv::tasks
