#pragma once

#include <atomic>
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
/// The day on the user's calendar, which in Auckland begins half a day before that of UTC.
std::chrono::year_month_day calendar_day();

/// Time stands still but for `advance`, as long as this lives.
class ManualClock {
  public:
    ManualClock();
    ~ManualClock();
    ManualClock(const ManualClock&) = delete;
    ManualClock& operator=(const ManualClock&) = delete;

    void advance(Seconds by);

    Instant now() const;
    std::chrono::system_clock::time_point today() const;

  private:
    /// Both clocks as they were when time was stopped, and what has passed since.
    Instant start_;
    std::chrono::system_clock::time_point date_;
    std::atomic<Instant::rep> passed_{0};
    const ManualClock* before_;
};

}  // namespace quv::platform
