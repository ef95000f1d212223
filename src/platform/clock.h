#pragma once

#include <atomic>
#include <chrono>

// The program's clocks. Tests replace them by a `ManualClock`, so that no test has to wait until
// time has passed.
namespace quv::platform {

using Instant = std::chrono::steady_clock::time_point;
using Seconds = std::chrono::duration<double>;

Instant now();
/// Returns `now()` as a number of seconds, for animations and pauses.
double seconds_now();
/// Returns the date and the time of day, for file names and reports.
std::chrono::system_clock::time_point today();
/// Returns today's date in the user's time zone. In Auckland a day begins half a day before that of
/// UTC.
std::chrono::year_month_day calendar_day();

/// Stops the program's clocks as long as this object lives. Time passes only by calls of `advance`.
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
    /// `start_` and `date_` are what `now` and `today` returned when this object stopped the
    /// clocks. `passed_` is the time that `advance` has added since then.
    Instant start_;
    std::chrono::system_clock::time_point date_;
    std::atomic<Instant::rep> passed_{0};
    const ManualClock* before_;
};

}  // namespace quv::platform
