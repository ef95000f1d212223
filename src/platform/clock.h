#pragma once

#include <chrono>

// All time comes from here, for workers too, so that a test can let ten minutes
// pass in no time.
namespace quv::platform {

using Instant = std::chrono::steady_clock::time_point;
using Seconds = std::chrono::duration<double>;

Instant now();
/// The same as a number, for what only waits or moves on.
double seconds_now();
/// The calendar's time, for file names and reports.
std::chrono::system_clock::time_point today();

/// From now on time stands still but for `advance_clock`.
void use_manual_clock();
void advance_clock(Seconds by);

}  // namespace quv::platform
