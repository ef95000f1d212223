#pragma once

#include <system_error>
#include <thread>
#include <utility>

namespace quv {

/// Gives the current thread a second stack. After a stack overflow the thread needs it to save
/// unsaved drawings (platform/breakdown.h). Every thread that we start, and every thread of the
/// task pool that works for us, calls this first. Further calls cost nothing.
void have_second_stack();

/// Starts a `std::thread` that has a second stack, on which it can save unsaved drawings after a
/// stack overflow.
template <class Work>
std::thread start_thread(Work work) {
    return std::thread([work = std::move(work)]() mutable {
        have_second_stack();
        work();
    });
}

/// Starts a detached thread, which runs until its work is done. Returns false if the system refuses
/// to start a thread.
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
