#include "platform/clock.h"

#include <atomic>

namespace quv::platform {
namespace {

using std::chrono::steady_clock;
using std::chrono::system_clock;

/// Both clocks as they were when time was stopped, and what has passed since.
struct ManualClock {
    Instant start = steady_clock::now();
    system_clock::time_point date = system_clock::now();
    std::atomic<steady_clock::rep> passed{0};
};

std::atomic<ManualClock*> manual{nullptr};

}  // namespace

Instant now() {
    const ManualClock* clock = manual.load(std::memory_order_acquire);
    return clock ? clock->start + steady_clock::duration(clock->passed) : steady_clock::now();
}

double seconds_now() { return Seconds(now().time_since_epoch()).count(); }

system_clock::time_point today() {
    const ManualClock* clock = manual.load(std::memory_order_acquire);
    if (!clock) return system_clock::now();
    return clock->date + std::chrono::duration_cast<system_clock::duration>(
                             steady_clock::duration(clock->passed));
}

void use_manual_clock() {
    static ManualClock clock;
    manual.store(&clock, std::memory_order_release);
}

void advance_clock(Seconds by) {
    if (ManualClock* clock = manual.load(std::memory_order_acquire)) {
        clock->passed += std::chrono::duration_cast<steady_clock::duration>(by).count();
    }
}

}  // namespace quv::platform
