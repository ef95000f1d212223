#pragma once

#include <system_error>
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

/// Nobody waits for its end. False when the system has no thread left.
template <class Work>
bool start_detached_thread(Work work) {
    try {
        start_thread(std::move(work)).detach();
    } catch (const std::system_error&) {
        return false;
    }
    return true;
}

}  // namespace quv
