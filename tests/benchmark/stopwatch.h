/*
 * Times a single call in fractional milliseconds, on a steady clock that changes of the system
 * time can't distort.
 */
#pragma once

#include <chrono>
#include <functional>

namespace quv {

inline double milliseconds(const std::function<void()>& work) {
    using namespace std::chrono;
    const auto start = steady_clock::now();
    work();
    return duration<double, std::milli>(steady_clock::now() - start).count();
}

}  // namespace quv
