/*
 * Reads the system's clocks, or the `ManualClock` to which `manual` points while there is one.
 * Each such clock remembers its predecessor and puts it back at its end, so nested ones must end
 * in reverse order.
 */
#include "platform/clock.h"

#include <ctime>

namespace quv::platform {
namespace {

using std::chrono::steady_clock;
using std::chrono::system_clock;

std::atomic<const ManualClock*> manual{nullptr};

}  // namespace

Instant now() {
    const ManualClock* clock = manual.load(std::memory_order_acquire);
    return clock ? clock->now() : steady_clock::now();
}

double seconds_now() { return Seconds(now().time_since_epoch()).count(); }

system_clock::time_point today() {
    const ManualClock* clock = manual.load(std::memory_order_acquire);
    return clock ? clock->today() : system_clock::now();
}

std::chrono::year_month_day calendar_day() {
    const std::time_t time = system_clock::to_time_t(today());
    std::tm local{};
    localtime_r(&time, &local);
    // `tm_year` counts from 1900 and `tm_mon` from 0: March 2024 is stored as 124 and 2.
    return std::chrono::year(local.tm_year + 1900) / (local.tm_mon + 1) / local.tm_mday;
}

// Both times are read before `manual` points to this object. Otherwise `platform::now()` would ask
// a clock that isn't initialised yet.
ManualClock::ManualClock()
    : start_(platform::now()), date_(platform::today()), before_(manual.exchange(this)) {}

ManualClock::~ManualClock() { manual.store(before_); }

void ManualClock::advance(Seconds by) {
    passed_ += std::chrono::duration_cast<steady_clock::duration>(by).count();
}

Instant ManualClock::now() const { return start_ + steady_clock::duration(passed_); }

system_clock::time_point ManualClock::today() const {
    return date_ +
           std::chrono::duration_cast<system_clock::duration>(steady_clock::duration(passed_));
}

}  // namespace quv::platform
