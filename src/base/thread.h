#pragma once

#include <thread>
#include <utility>

namespace quv {

/// A thread that has used up its stack needs another one to write unsaved drawings aside
/// (platform/breakdown.h). Every thread that we begin, or borrow from the task pool, calls this
/// before it works; once it has, it costs nothing.
void have_second_stack();

/// A thread like `std::thread`, with a second stack.
template <class Work>
std::thread start_thread(Work work) {
    return std::thread([work = std::move(work)]() mutable {
        have_second_stack();
        work();
    });
}

}  // namespace quv
